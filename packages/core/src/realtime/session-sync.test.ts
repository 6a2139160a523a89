import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import * as fc from 'fast-check';
import { describe, expect, it, vi } from 'vitest';
import { TimelineDeriver } from '../domain/rows/timelineDeriver.ts';
import { hasPendingApprovals } from '../stores/approvals.ts';
import { insertEvents, setEventWindow, sortedEvents } from '../stores/events.ts';
import { createStores } from '../stores/index.ts';
import { selectRows } from '../stores/rows.ts';
import { createFakeScheduler } from '../testing/fakeScheduler.ts';
import { fakeEvent, fakeSession } from '../testing/fixtures.ts';
import { syncSession, type SessionSyncDeps, type SessionSyncHandlers } from './session-sync.ts';
import type { SessionSubscriptionHandlers } from './subscription/subscription.ts';

const status = (seq: number, name: string, fields = {}) =>
  fakeEvent(seq, 'status', { status: name, ...fields });
const said = (seq: number, role: string, text = `${seq}`) =>
  fakeEvent(seq, 'message', { role, text, message_id: `m${seq}`, clientMsgId: `c${seq}` });
const asked = (seq: number, approval_id: string) =>
  fakeEvent(seq, 'approval', { approval_id, question: 'May I?' });
const delegated = (seq: number) =>
  fakeEvent(seq, 'tool', { tool_call_id: `t${seq}`, tool: 'Task', phase: 'started' });
const delta = (text: string): SocketEvent => ({
  stream: 'ephemeral',
  session_id: 's1',
  type: 'message',
  payload: { role: 'assistant', message_id: 'next', text, delta: true },
});
/** A turn from its start to its end. */
const turn = (seq: number): PersistedEvent[] => [
  said(seq, 'user'),
  status(seq + 1, 'turn_started', { turn: seq }),
  said(seq + 2, 'assistant'),
  status(seq + 3, 'turn_completed', { turn: seq }),
];

function setUp(deps: Partial<SessionSyncDeps> = {}, handlers: SessionSyncHandlers = {}) {
  const scheduler = createFakeScheduler();
  const stores = deps.stores ?? createStores();
  let told!: SessionSubscriptionHandlers;
  const unsubscribe = vi.fn();
  const subscribeSession = vi.fn<SessionSyncDeps['client']['subscribeSession']>(
    (_sessionId, _sinceSeq, subscription) => {
      told = subscription;
      return unsubscribe;
    },
  );
  const errors: string[] = [];
  const stop = syncSession(
    { client: { subscribeSession }, stores, scheduler, serviceNow: () => 1000, ...deps },
    's1',
    0,
    { onError: (error) => errors.push(error.message), ...handlers },
  );

  const frame = () => scheduler.advance(16);
  const deliver = (events: readonly PersistedEvent[], backfill = false) => {
    for (const event of events) told.onPersistent(event, { backfill });
  };
  const rows = () => selectRows('s1')(stores.rows.getState());
  const expectFreshRows = () => {
    const deriver = new TimelineDeriver();
    deriver.append(sortedEvents(stores.events.getState().bySession.s1));
    expect(rows()).toEqual(deriver.rows());
  };
  const streamed = () => stores.streaming.getState().bySession.s1?.answers.next?.text;
  return {
    scheduler,
    stores,
    told,
    subscribeSession,
    unsubscribe,
    errors,
    stop,
    frame,
    deliver,
    rows,
    expectFreshRows,
    streamed,
  };
}

describe('what a frame delivers', () => {
  it('is written to all stores together and then told', async () => {
    const onPersisted = vi.fn();
    const outbox = { confirmEcho: vi.fn() };
    const { stores, deliver, frame, rows, expectFreshRows } = setUp({ outbox }, { onPersisted });
    const listener = vi.fn();
    stores.events.subscribe(listener);

    deliver([said(1, 'user')], true);
    deliver([status(2, 'turn_started', { turn: 1 }), asked(3, 'a1'), delegated(4)]);
    expect(rows()).toEqual([]);
    await frame();

    expect(listener).toHaveBeenCalledOnce();
    expectFreshRows();
    expect(rows().map(({ kind }) => kind)).toContain('approval');
    expect(hasPendingApprovals('s1')(stores.approvals.getState())).toBe(true);
    expect(stores.subagents.getState().bySession.s1?.views).toMatchObject([{ id: 't4' }]);
    const events = sortedEvents(stores.events.getState().bySession.s1);
    expect(outbox.confirmEcho).toHaveBeenCalledWith('s1', events);
    expect(onPersisted.mock.calls).toEqual([
      ['s1', events, { backfill: false, liveSeqs: [2, 3, 4] }],
    ]);
  });

  it('shows an answer without an id once, also when its last words come with the stored one', async () => {
    const { stores, told, deliver, frame } = setUp();
    const answer = { role: 'assistant', turn: 1 };
    const written = (text: string): SocketEvent => ({
      type: 'message',
      payload: { ...answer, text, delta: true },
    });
    const streamed = () => stores.streaming.getState().bySession.s1?.answers;
    deliver(turn(1).slice(0, 2));
    told.onEphemeral?.(written('First'));
    deliver([fakeEvent(3, 'message', { ...answer, text: 'First' })]);
    await frame();
    expect(streamed()).toBeUndefined();

    told.onEphemeral?.(written('Second'));
    await frame();
    expect(streamed()).toMatchObject({ 'turn-1-assistant': { text: 'Second' } });
  });

  it('loses the deltas of a turn that ends in it, and keeps those after', async () => {
    const { told, deliver, frame, streamed } = setUp();
    deliver(turn(1).slice(0, 2));
    told.onEphemeral?.(delta('old'));
    deliver(turn(1).slice(2));
    told.onEphemeral?.(delta('new'));
    deliver([said(5, 'user')]);
    await frame();
    expect(streamed()).toBe('new');
  });
});

describe('history', () => {
  it('shows older events at once, before what is there', () => {
    const onPrepended = vi.fn();
    const outbox = { confirmEcho: vi.fn() };
    const stores = createStores();
    insertEvents(stores.events, 's1', turn(5));
    setEventWindow(stores.events, 's1', { minSeq: 5, hasMoreBefore: true, cutMidTurn: false });
    const { told, expectFreshRows, subscribeSession } = setUp({ stores, outbox }, { onPrepended });
    expectFreshRows();
    expect(subscribeSession.mock.lastCall?.[3]).toMatchObject({
      tail: true,
      window: { minSeq: 5 },
    });
    const info = { minSeq: 1, hasMoreBefore: false, cutMidTurn: false };
    told.onOlder?.([...turn(1), said(5, 'user')], info);
    expectFreshRows();
    expect(onPrepended).toHaveBeenCalledWith('s1', turn(1));
    expect(outbox.confirmEcho).toHaveBeenLastCalledWith('s1', turn(1));
    expect(stores.events.getState().bySession.s1?.window).toEqual(info);
  });

  it.each([
    { what: 'the backfill is done', end: 'done', afterMs: 0 },
    { what: 'something comes live', end: 'live', afterMs: 16 },
    { what: 'it takes too long', end: 'none', afterMs: 5000 },
    { what: 'it fails', end: 'error', afterMs: 0 },
  ])('is held back until $what', async ({ end, afterMs }) => {
    const { told, stores, scheduler, deliver, expectFreshRows } = setUp({
      holdBackfillRowsMs: 5000,
    });
    const listener = vi.fn();
    stores.rows.subscribe(listener);
    deliver(turn(1), true);
    await scheduler.advance(1000);
    deliver(turn(5), true);
    await scheduler.advance(1000);
    expect(listener).not.toHaveBeenCalled();

    if (end === 'done') told.onBackfillDone?.({ delivered: 8 });
    if (end === 'live') deliver([said(9, 'user')]);
    if (end === 'error') told.onError?.(new Error('Gone'));
    await scheduler.advance(afterMs);
    expect(listener).toHaveBeenCalledOnce();
    expectFreshRows();
  });

  it('is derived anew when the session turns out to be a fork', async () => {
    const { stores, deliver, frame, rows } = setUp();
    deliver(turn(1));
    await frame();
    stores.sessions.upsertSessions([fakeSession({ fork_last_seq: 4 })]);
    expect(rows().at(-1)?.kind).toBe('divider');
  });
});

it('gives the same rows however the events are cut into frames and pages', async () => {
  const log = [...turn(1), ...turn(5), asked(9, 'a1'), ...turn(10)];
  const cut = fc.record({
    /** Where the loaded history begins at first. */
    start: fc.nat(log.length),
    /** Before which event the rest of history is loaded. */
    olderAt: fc.nat(log.length),
    frames: fc.array(fc.boolean(), { minLength: log.length, maxLength: log.length }),
  });
  await fc.assert(
    fc.asyncProperty(cut, async ({ start, olderAt, frames }) => {
      const { told, deliver, frame, expectFreshRows, stores } = setUp();
      const info = { minSeq: 1, hasMoreBefore: false, cutMidTurn: false };
      for (const [index, event] of log.entries()) {
        if (index === Math.max(start, olderAt)) told.onOlder?.(log.slice(0, start), info);
        if (index >= start) deliver([event], index % 2 === 0);
        if (frames[index]) await frame();
      }
      if (Math.max(start, olderAt) === log.length) told.onOlder?.(log.slice(0, start), info);
      await frame();
      expect(sortedEvents(stores.events.getState().bySession.s1)).toEqual(log);
      expectFreshRows();
    }),
  );
});

describe('a failure', () => {
  it('in deriving rows is mended from the log with the next flush', async () => {
    const { told, stores, deliver, frame, errors, expectFreshRows, streamed } = setUp();
    deliver([...turn(1), ...turn(5).slice(0, 2)]);
    told.onEphemeral?.(delta('half an ans'));
    await frame();

    vi.spyOn(TimelineDeriver.prototype, 'append').mockImplementationOnce(() => {
      throw new Error('Odd event');
    });
    deliver([asked(7, 'a1')]);
    await frame();
    expect(errors).toEqual(['Odd event']);
    await frame();
    expectFreshRows();
    expect(hasPendingApprovals('s1')(stores.approvals.getState())).toBe(true);
    expect(streamed()).toBe('half an ans');
    expect(errors).toHaveLength(1);
  });

  it.each(['events', 'rows', 'approvals', 'streaming'] as const)(
    'of a listener of the %s store loses no event',
    async (name) => {
      const onPersisted = vi.fn();
      const { told, stores, deliver, frame, errors, expectFreshRows } = setUp({}, { onPersisted });
      const unsubscribe = stores[name].subscribe(() => {
        unsubscribe();
        throw new Error('Bad listener');
      });
      told.onWindow?.({ minSeq: 1, hasMoreBefore: false, cutMidTurn: false });
      deliver([...turn(1), asked(5, 'a1')]);
      told.onEphemeral?.(delta('so far'));
      await frame();
      await frame();
      expect(errors).toEqual(['Bad listener']);
      expectFreshRows();
      expect(hasPendingApprovals('s1')(stores.approvals.getState())).toBe(true);
      expect(onPersisted.mock.calls.flatMap(([, events]) => events)).toHaveLength(5);
    },
  );

  it('that lasts is not tried again until something arrives', async () => {
    const { scheduler, deliver, errors, frame, expectFreshRows } = setUp();
    const append = vi.spyOn(TimelineDeriver.prototype, 'append').mockImplementation(() => {
      throw new Error('Broken');
    });
    deliver(turn(1));
    await scheduler.advance(60_000);
    expect(errors).toHaveLength(2);
    append.mockRestore();
    deliver(turn(5));
    await frame();
    expectFreshRows();
  });
});

it('keeps a session’s open approvals until its last sync stops', () => {
  const stores = createStores();
  insertEvents(stores.events, 's1', [asked(1, 'a1')]);
  const first = setUp({ stores });
  const second = setUp({ stores });
  first.stop();
  first.stop();
  expect(hasPendingApprovals('s1')(stores.approvals.getState())).toBe(true);
  second.stop();
  expect(hasPendingApprovals('s1')(stores.approvals.getState())).toBe(false);
  expect(first.unsubscribe).toHaveBeenCalledOnce();
});

it('writes what is still waiting when it stops', () => {
  const { stop, deliver, expectFreshRows, scheduler } = setUp({ holdBackfillRowsMs: 5000 });
  deliver(turn(1), true);
  stop();
  expectFreshRows();
  expect(scheduler.pendingCount()).toBe(0);
});
