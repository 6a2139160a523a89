/*
 * Tests the event log: each seq is held once, order is kept across pages, and the loaded window
 * lives beside the events. Listeners are subscribed only after the setup, so they prove that a
 * repeated insert or window notifies nobody.
 */
import { expect, it, vi } from 'vitest';
import { fakeEvent } from '../testing/fixtures.ts';
import {
  createEventsStore,
  insertEvents,
  removeSessionEvents,
  selectEventWindow,
  setEventWindow,
  sortedEvents,
} from './events.ts';

const event = (seq: number, text = '') => fakeEvent(seq, 'message', { text });
const log = (store: ReturnType<typeof createEventsStore>) => store.getState().bySession.s1;

it('takes each seq once, in whatever order the events come', () => {
  const store = createEventsStore();
  const first = event(5, 'first');
  expect(insertEvents(store, 's1', [first, event(3), event(5, 'again'), event(4)])).toEqual([
    event(3),
    event(4),
    first,
  ]);
  // A late event with a lower seq is still added, but `maxSeq` stays at 5.
  expect(insertEvents(store, 's1', [event(1)])).toEqual([event(1)]);
  expect(log(store)?.maxSeq).toBe(5);

  const listener = vi.fn();
  store.subscribe(listener);
  expect(insertEvents(store, 's1', [event(5, 'other'), event(1)])).toEqual([]);
  expect(listener).not.toHaveBeenCalled();
  expect(sortedEvents(log(store))).toEqual([event(1), event(3), event(4), first]);
});

it('keeps a long history in order, with its gaps, and earlier states as they were', () => {
  const store = createEventsStore();
  const seqs = Array.from({ length: 2_000 }, (_, index) => 70_000 + index * 3);
  insertEvents(
    store,
    's1',
    seqs.slice(1_000).map((seq) => event(seq)),
  );
  const before = log(store);
  // The slices share seq 73000, which is added once. New seqs up to 72997 fall on page 285, where
  // 73000 already stands, so that page must be copied, or `before` would gain events too.
  insertEvents(
    store,
    's1',
    seqs.slice(0, 1_001).map((seq) => event(seq)),
  );

  expect(sortedEvents(log(store)).map(({ seq }) => seq)).toEqual(seqs);
  expect(sortedEvents(before).map(({ seq }) => seq)).toEqual(seqs.slice(1_000));
});

it('keeps the loaded window beside the events', () => {
  const store = createEventsStore();
  const window = { minSeq: 3, hasMoreBefore: true, cutMidTurn: false };
  setEventWindow(store, 's1', window);
  insertEvents(store, 's1', [event(3)]);
  const listener = vi.fn();
  store.subscribe(listener);

  // A fresh object with the same three values counts as the same window, since the fields are
  // compared.
  setEventWindow(store, 's1', { ...window });
  expect(listener).not.toHaveBeenCalled();
  expect(selectEventWindow('s1')(store.getState())).toEqual(window);

  removeSessionEvents(store, 's1');
  expect(store.getState().bySession).toEqual({});
});
