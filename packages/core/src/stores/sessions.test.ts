/*
 * Checks the order and identity that the sessions store keeps through updates and removals, and
 * the setting and removal of execution hints.
 */
import { expect, it, vi } from 'vitest';
import { fakeSession } from '../testing/fixtures.ts';
import { createSessionsStore, selectLocalExecHint, setLocalExecHint } from './sessions.ts';

const session = (id: string, revision = 1) => fakeSession({ session_id: id, revision });

it('keeps a session’s place when its record is replaced', () => {
  const store = createSessionsStore();
  const [a, b] = [session('a'), session('b')];
  store.upsertSessions([a, b]);
  const { ids } = store.getState();
  const listener = vi.fn();
  store.subscribe(listener);

  // Equal revisions are stale, so neither record is taken in and the reversed order moves nothing.
  store.upsertSessions([b, a]);
  expect(listener).not.toHaveBeenCalled();

  store.upsertSessions([session('a', 2)]);
  expect(store.getState().byId.get('a')?.revision).toBe(2);
  // The id list is rebuilt only when the number of sessions changes, so a replaced record leaves
  // the same array.
  expect(store.getState().ids).toBe(ids);

  store.upsertSessions([session('c')]);
  store.removeSession('a');
  expect(store.getState()).toMatchObject({ ids: ['b', 'c'] });
  // A map keeps insertion order, so its values line up with `ids`.
  expect([...store.getState().byId.values()]).toEqual([b, session('c')]);
});

it('drops a local execution hint when it is taken back', () => {
  const store = createSessionsStore();
  setLocalExecHint(store, 's1', 'need_folder');
  expect(selectLocalExecHint('s1')(store.getState())).toBe('need_folder');
  setLocalExecHint(store, 's1', undefined);
  expect(store.getState().localExecHints).toEqual({});
});
