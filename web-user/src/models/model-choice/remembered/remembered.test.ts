import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it, vi } from 'vitest';
import { createModelPrefsStore } from './modelPrefs.ts';
import { parseNewTaskChoice } from './newTaskChoice.ts';

it('takes only efforts that the user chose, and the usual agent when there is no choice', () => {
  const stored = { harness: 'codex', model: '', effort: 'high' };
  expect(parseNewTaskChoice(stored)).toEqual({ harness: 'codex' });
  expect(parseNewTaskChoice({ ...stored, effortPicked: true })).toEqual({
    harness: 'codex',
    effort: 'high',
  });
  expect(parseNewTaskChoice({ model: 'a' })).toEqual({ harness: 'claude_code' });
});

it('lists the five latest models, each once', async () => {
  const storage = createFakeStorage();
  const prefs = createModelPrefsStore(storage);
  await prefs.hydrate();
  for (const model of ['a', 'b', 'c', 'd', 'e', 'f', 'd', '']) prefs.recordRecent(model);
  expect(prefs.get().recent).toEqual(['d', 'f', 'e', 'c', 'b']);

  const listener = vi.fn();
  prefs.subscribe(listener);
  prefs.recordRecent('d');
  expect(listener).not.toHaveBeenCalled();
  expect(storage.dump('prefs')['qd.recentModels']).toEqual(['d', 'f', 'e', 'c', 'b']);
});

it('puts what is chosen before the stored models are known on top of them', async () => {
  const storage = createFakeStorage({
    prefs: { 'qd.recentModels': ['a', '', 'a', 'b'], 'qd.newTask.model': { harness: 'pi' } },
  });
  const prefs = createModelPrefsStore(storage);
  prefs.recordRecent('x');
  prefs.recordRecent('y');
  prefs.saveNewTask({ harness: 'codex', effort: 'low', source: 'gateway_issued' });
  await prefs.hydrate();

  const recent = ['y', 'x', 'a', 'b'];
  expect(prefs.get()).toEqual({ recent, newTask: { harness: 'codex', effort: 'low' } });
  expect(storage.dump('prefs')).toEqual({
    'qd.recentModels': recent,
    'qd.newTask.model': { harness: 'codex', effort: 'low', effortPicked: true },
  });
});

it('stores nothing for a choice that is the same', async () => {
  const storage = createFakeStorage({ prefs: { 'qd.newTask.model': { harness: 'pi' } } });
  const set = vi.spyOn(storage, 'set');
  const prefs = createModelPrefsStore(storage);
  await prefs.hydrate();
  prefs.saveNewTask({ harness: 'pi' });
  expect(set).not.toHaveBeenCalled();
});
