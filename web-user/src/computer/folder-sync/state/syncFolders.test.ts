/*
 * Checks the folder store under fake timers: when it reads the folders, which answer it keeps and
 * how long a transfer shows. A fake port hands out prepared answers, and events are sent by hand.
 * The store works only while somebody is subscribed, so each test subscribes first, mostly through
 * a shared helper, and then moves the clock by exact steps.
 */
import { createListeners } from '@qd/core/listeners.ts';
import type { SyncEvent, SyncFolder } from '@qd/core/platform/sync.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createSyncFolderStore, grantFolder, syncFolderStoreOf } from './syncFolders.ts';

// With fake timers the store's 300 ms and 2,000 ms delays pass only when a test advances them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const folder = (id: string, fields: Partial<SyncFolder> = {}): SyncFolder => ({
  syncFolderId: id,
  projectId: `project of ${id}`,
  ...fields,
});
const state = (syncFolderId: string, since: string): SyncEvent => ({
  ...{ kind: 'state', syncFolderId, projectId: '', state: 'synced', since, reason: null },
});
const transfer = (direction: 'push' | 'pull'): SyncEvent => ({
  ...{ kind: 'activity', syncFolderId: 'a', direction, files: 1, bytes: 1 },
});

/**
 * Answers are used up in order, and after them each read gives folder 'a'. Subscribing already
 * triggers the first read, so the first answer belongs to it.
 */
function follow(answers: (() => Promise<SyncFolder[]>)[]) {
  const events = createListeners<SyncEvent>();
  const folders = vi.fn(async () => (answers.shift() ?? (async () => [folder('a')]))());
  const store = createSyncFolderStore({ folders, onEvent: events.add });
  const stop = store.subscribe(() => {});
  return { store, folders, emit: events.emit, stop };
}

it('reads the folders again once after a burst of news that it can’t place', async () => {
  const { store, folders, emit } = follow([]);
  // Advancing by 0 ms lets the first read settle without running any delay.
  await vi.advanceTimersByTimeAsync(0);
  // Folder 'b' is unknown and 'done' always asks for a read, but both share one timer: still one
  // read at 299 ms, two afterwards.
  emit(state('b', 'now'));
  emit({ kind: 'done', sessionId: 's1', direction: 'push', conflicts: 1 });
  await vi.advanceTimersByTimeAsync(299);
  expect(folders).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(folders).toHaveBeenCalledTimes(2);

  // Folder 'a' is known, so its state is put in place and the count of reads stays at 2.
  emit(state('a', 'then'));
  await vi.advanceTimersByTimeAsync(1_000);
  expect(folders).toHaveBeenCalledTimes(2);
  expect(store.getState().folders[0]!.live).toMatchObject({
    state: 'synced',
    lastSyncedAt: 'then',
  });
});

it('shows a transfer until two seconds after its last sign', async () => {
  const { store, emit } = follow([]);
  emit(transfer('push'));
  await vi.advanceTimersByTimeAsync(1_500);
  emit(transfer('push'));
  // The second sign at 1,500 ms moved the end to 3,500 ms, and this stops at 3,499 ms. The pull
  // then starts another two seconds.
  await vi.advanceTimersByTimeAsync(1_999);
  expect(store.getState().activity).toEqual({ a: 'push' });
  emit(transfer('pull'));
  expect(store.getState().activity).toEqual({ a: 'pull' });
  await vi.advanceTimersByTimeAsync(2_000);
  expect(store.getState().activity).toEqual({});
});

it('takes the latest answer, keeps it through a failure, and forgets all with the last view', async () => {
  const late = Promise.withResolvers<SyncFolder[]>();
  const { store, stop, emit } = follow([
    () => late.promise,
    async () => [folder('new')],
    () => Promise.reject(new Error('HELPER_UNAVAILABLE: 没有就绪')),
  ]);
  await store.reload();
  // The first read answers after the second has finished. Its ticket is outdated, so 'old' is
  // dropped; the third read then fails and leaves 'new' in place.
  late.resolve([folder('old')]);
  await store.reload();
  expect(store.getState()).toMatchObject({ folders: [folder('new')], loaded: true });

  // These two leave an activity timer and a reload timer pending, so that the count of 0 below
  // shows that stopping clears both.
  emit(transfer('push'));
  emit(state('unknown', 'now'));
  stop();
  expect(store.getState()).toEqual({ folders: [], activity: {}, loaded: false });
  expect(vi.getTimerCount()).toBe(0);
});

it('shows a folder that the user has just granted, though nobody tells of it', async () => {
  const granted = [folder('a')];
  const port = {
    folders: async () => [...granted],
    onEvent: () => () => {},
    async authorizeFolder() {
      granted.push(folder('b'));
      return {};
    },
  };
  // grantFolder finds the store by the identity of the port, so both calls need the same object.
  // It also takes a subscriber, as reload does nothing without one.
  const store = syncFolderStoreOf(port);
  store.subscribe(() => {});
  await grantFolder(port, { projectId: 'project of b' });
  await vi.advanceTimersByTimeAsync(0);
  expect(store.getState().folders).toEqual([folder('a'), folder('b')]);
});

it('asks again when a state arrived while an older answer was on its way', async () => {
  const slow = Promise.withResolvers<SyncFolder[]>();
  const { store, emit, folders } = follow([async () => [folder('a')], () => slow.promise]);
  await vi.advanceTimersByTimeAsync(0);
  void store.reload();
  // The state arrives while the second read is on its way, and that answer may be older. So a
  // third read follows 300 ms later, although the folder is known.
  emit(state('a', 'now'));
  slow.resolve([folder('a')]);
  await vi.advanceTimersByTimeAsync(300);
  expect(folders).toHaveBeenCalledTimes(3);
});
