import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it, vi } from 'vitest';
import { parseNewSessionPrefs } from './newSessionPrefs.ts';
import { createNewSessionPrefsStore } from './newSessionPrefsStore.ts';

it('drops each stored field that isn’t valid, and nothing else', () => {
  const model = { harness: 'codex', model: '' };
  const source = { source: 'gateway_issued', provider: 'chatgpt', ref: 'sa_1' };
  expect(
    parseNewSessionPrefs({ host: 'm1', projectId: null, model, effort: 'huge', source, other: 1 }),
  ).toEqual({
    host: 'm1',
    projectId: null,
    model: { harness: 'codex' },
    source: { source: 'gateway_issued' },
  });
  expect(parseNewSessionPrefs({ host: '', model: { harness: 'constructor' } })).toEqual({});
  expect(parseNewSessionPrefs(['m1'])).toEqual({});
});

it('loses no change under another, and forgets unset fields', async () => {
  const store = createNewSessionPrefsStore(createFakeStorage());
  const listener = vi.fn();
  store.subscribe('u1', listener);
  void store.write('u1', { host: 'm1', effort: 'high' });
  void store.set('u1', 'projectId', 'p1');
  void store.set('u1', 'effort', undefined);
  void store.write('u2', { host: 'm2' });

  expect(await store.read('u1')).toEqual({ host: 'm1', projectId: 'p1' });
  expect(listener).toHaveBeenCalledTimes(3);
  expect(listener).toHaveBeenLastCalledWith({ host: 'm1', projectId: 'p1' });
});

it('takes over the place that an older version remembered', async () => {
  const storage = createFakeStorage({
    prefs: { 'qd.newTask.runWhere.u1': { exec_machine_id: 'm1' }, 'qd.newTask.runWhere.u2': {} },
  });
  const store = createNewSessionPrefsStore(storage);
  expect([await store.read('u1'), await store.read('u2'), await store.read('u3')]).toEqual([
    { host: 'm1' },
    { host: 'cloud' },
    {},
  ]);
  expect(storage.dump('prefs')['qd.newSession.prefs.u1']).toEqual({ host: 'm1' });
});

it('goes on after a failure, and tells nobody what wasn’t stored', async () => {
  const storage = createFakeStorage();
  const store = createNewSessionPrefsStore(storage);
  const listener = vi.fn();
  store.subscribe('u1', listener);
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('full'));
  await store.write('u1', { host: 'm1' });
  await store.write('u1', { projectId: 'p1' });
  expect(listener.mock.calls).toEqual([[{ projectId: 'p1' }]]);
});
