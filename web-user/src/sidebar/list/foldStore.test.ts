/*
 * Tests the fold store on a fake storage, with its list of folded keys read back in order. Writes
 * are put off to a microtask, so `settlePromises` has to run before storage is looked at.
 */
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it, vi } from 'vitest';
import { createFoldStore } from './foldStore.ts';

const KEY = 'sidebar.collapsed';
const folded = (store: ReturnType<typeof createFoldStore>) => [...store.getState().folded];

it('remembers what is folded, and what the user did before it had read that', async () => {
  // The 7 isn't a key and is dropped on reading.
  const storage = createFakeStorage({ prefs: { [KEY]: ['g:recent', 'flat', 7] } });
  const store = createFoldStore(storage);
  // Changes nothing yet, as nothing counts as folded, but is remembered as a wish for when the
  // list is read.
  store.set('flat', true);
  store.set('part:cloud', false);
  await settlePromises();
  expect(await storage.get('prefs', KEY)).toEqual(['g:recent', 'flat', 7]);

  await store.hydrate();
  await settlePromises();
  // From `g:recent` and `flat`, the wishes take out `flat` and add `part:cloud` at the end.
  expect(folded(store)).toEqual(['g:recent', 'part:cloud']);
  expect(await storage.get('prefs', KEY)).toEqual(['g:recent', 'part:cloud']);
});

it('opens a group together with its part', async () => {
  const stored = ['part:local', 'g:local:p1', 'g:local:p2'];
  const store = createFoldStore(createFakeStorage({ prefs: { [KEY]: stored } }));
  await store.hydrate();
  store.openGroup('local:p1');
  expect(folded(store)).toEqual(['g:local:p2']);
});

it('never writes over what it couldn’t read', async () => {
  const storage = createFakeStorage();
  storage.get = () => Promise.reject(new Error('Broken'));
  const set = vi.spyOn(storage, 'set');
  const store = createFoldStore(storage);
  await store.hydrate();
  store.set('flat', false);
  await settlePromises();
  // The fold still works for now, but nothing is written, as that could replace a list that is
  // merely unreadable.
  expect([folded(store), set.mock.calls]).toEqual([['flat'], []]);
});
