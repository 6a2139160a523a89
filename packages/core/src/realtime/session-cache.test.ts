import { describe, expect, it, vi } from 'vitest';
import { createEventsStore, insertEvents, sortedEvents } from '../stores/events.ts';
import { createFakeScheduler } from '../testing/fakeScheduler.ts';
import { createFakeStorage } from '../testing/fakeStorage.ts';
import { fakeEvent } from '../testing/fixtures.ts';
import { SessionCache, type SessionCacheOptions } from './session-cache.ts';

const event = (seq: number, session_id = 's1') => fakeEvent(seq, 'message', {}, { session_id });

function setUp(options: Partial<SessionCacheOptions> = {}) {
  const scheduler = createFakeScheduler();
  const storage = createFakeStorage();
  const store = createEventsStore();
  const cache = new SessionCache({ storage, scheduler, now: () => 1000, ...options });
  const add = (sessionId: string, ...seqs: number[]) =>
    insertEvents(
      store,
      sessionId,
      seqs.map((seq) => event(seq, sessionId)),
    );
  return { scheduler, storage, store, cache, add };
}

describe('load', () => {
  it.each([
    ['another version', { v: 2, events: [event(1)] }, []],
    ['events that are no list', { v: 1, events: {} }, []],
    ['nothing', undefined, []],
    [
      'foreign and broken events',
      { v: 1, events: [event(1), event(2, 's2'), null, { session_id: 's1' }] },
      [event(1)],
    ],
  ])('makes the best of %s', async (_what, record, events) => {
    const { cache, storage } = setUp();
    await storage.set('sessionCache', 's1', record);
    expect(await cache.load('s1')).toEqual(events);
  });

  it('finds nothing when the storage fails', async () => {
    const storage = { ...createFakeStorage(), get: () => Promise.reject(new Error('Gone')) };
    expect(await setUp({ storage }).cache.load('s1')).toEqual([]);
  });
});

it('fills a log without touching what it holds, and tells from where to go on', async () => {
  const { cache, storage, store, add } = setUp();
  await storage.set('sessionCache', 's1', { v: 1, events: [event(1), event(2)] });
  add('s1', 5);
  expect(await cache.hydrate(store, 's1')).toBe(5);
  expect(sortedEvents(store.getState().bySession.s1).map(({ seq }) => seq)).toEqual([1, 2, 5]);
  expect(await cache.hydrate(store, 's2')).toBe(0);
});

describe('a watched session', () => {
  it('is written once for many changes, with its newest events', async () => {
    const { cache, storage, store, add, scheduler } = setUp({ maxEvents: 3 });
    const set = vi.spyOn(storage, 'set');
    cache.watch(store, 's1');
    for (const seq of [1, 2, 3, 4]) {
      add('s1', seq);
      await scheduler.advance(400);
    }
    add('s2', 1);
    expect(set).not.toHaveBeenCalled();
    await scheduler.advance(1000);
    expect(set.mock.calls.map(([, key]) => key)).toEqual(['s1', '__index']);
    expect(storage.dump('sessionCache')).toEqual({
      s1: { v: 1, events: [event(2), event(3), event(4)] },
      __index: { s1: 1000 },
    });
  });

  it('is written at once when the watch ends, if anything is due', async () => {
    const { cache, storage, store, add, scheduler } = setUp();
    const stop = cache.watch(store, 's1');
    add('s1', 1);
    stop();
    await scheduler.advance(0);
    expect(await cache.load('s1')).toEqual([event(1)]);

    const set = vi.spyOn(storage, 'set');
    add('s1', 2);
    stop();
    await scheduler.advance(10_000);
    expect(set).not.toHaveBeenCalled();
  });

  it('takes the place of the session written longest ago, even if the clock stands still', async () => {
    let nowMs = 1;
    const { cache, storage, store, add } = setUp({ maxSessions: 2, now: () => nowMs });
    const write = async (sessionId: string) => {
      const stop = cache.watch(store, sessionId);
      add(sessionId, (store.getState().bySession[sessionId]?.maxSeq ?? 0) + 1);
      stop();
      await cache.remove('none');
    };
    await write('b');
    nowMs = 2;
    await write('a');
    await write('c');
    expect(storage.dump('sessionCache')).toMatchObject({ __index: { a: 2, c: 2 } });
    await write('d');
    expect(Object.keys(storage.dump('sessionCache')).toSorted()).toContain('d');
    expect(Object.keys(storage.dump('sessionCache'))).toHaveLength(3);
  });
});

it('forgets a deleted session, although its page is still open', async () => {
  const { cache, storage, store, add } = setUp();
  const stops = ['s1', 's2'].map((sessionId) => cache.watch(store, sessionId));
  add('s1', 1);
  add('s2', 1);
  await cache.remove('s1');
  for (const stop of stops) stop();
  await cache.remove('none');
  expect(storage.dump('sessionCache')).toEqual({
    s2: { v: 1, events: [event(1, 's2')] },
    __index: { s2: 1000 },
  });
});

describe('clear', () => {
  it('deletes all, and no write begun before it brings anything back', async () => {
    const { cache, storage, store, add, scheduler } = setUp();
    const stops = ['s1', 's2'].map((sessionId) => cache.watch(store, sessionId));
    add('s1', 1);
    add('s2', 1);
    stops[0]!();
    await cache.clear();
    stops[1]!();
    await scheduler.advance(10_000);
    expect(storage.dump('sessionCache')).toEqual({});
  });

  it('keeps what was being read from the next user', async () => {
    const { cache, storage, store } = setUp();
    await storage.set('sessionCache', 's1', { v: 1, events: [event(1)] });
    const hydrated = cache.hydrate(store, 's1');
    await cache.clear();
    expect(await hydrated).toBe(0);
    expect(store.getState().bySession).toEqual({});
  });

  it('resolves when a delete fails, and later writes go on', async () => {
    const onError = vi.fn();
    const storage = createFakeStorage({ sessionCache: { s1: {} } });
    vi.spyOn(storage, 'delete').mockRejectedValueOnce(new Error('Stuck'));
    const { cache, store, add } = setUp({ storage, onError });
    await cache.clear();
    expect(onError).toHaveBeenCalledWith(new Error('Stuck'));

    const stop = cache.watch(store, 's2');
    add('s2', 1);
    stop();
    await cache.remove('s1');
    expect(storage.dump('sessionCache')).toMatchObject({ __index: { s2: 1000 } });
  });
});
