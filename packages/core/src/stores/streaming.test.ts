/*
 * Follows text from its first streamed delta until a stored event takes its place. Each test feeds
 * batches of stored and streamed events for session `s1` through `apply`, then reads the session's
 * entry, which is `undefined` when no text is left. The store holds what views see, while the
 * tracker is handed to each call beside it, so both must come from the same test. Listeners show
 * where a batch must leave the state untouched.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { fakeEvent } from '../testing/fixtures.ts';
import {
  applyStreamingEvents,
  createStreamingStore,
  createStreamingTracker,
  pruneStreaming,
  removeSessionStreaming,
  selectQueue,
} from './streaming.ts';

let store = createStreamingStore();
let tracker = createStreamingTracker();

// Store and tracker are renewed together, so that no turn or stored id from one test reaches the
// next.
beforeEach(() => {
  store = createStreamingStore();
  tracker = createStreamingTracker();
});

type Streamed = { type: string; payload?: unknown };

/**
 * Stored events come first and streamed ones second. The time is fixed unless a test sets it,
 * which keeps start times exact.
 */
const apply = (persisted: PersistedEvent[], streamed: Streamed[] = [], nowMs = 1_000) =>
  applyStreamingEvents(store, 's1', tracker, persisted, streamed, nowMs);
/**
 * Reads afresh at each call, since a state is replaced rather than changed and a kept one would be
 * out of date.
 */
const state = () => store.getState().bySession.s1;
const status = (seq: number, name: string) => fakeEvent(seq, 'status', { status: name });
const answer = (payload: object): Streamed => ({
  type: 'message',
  payload: { role: 'assistant', delta: true, ...payload },
});
const thought = (payload: object): Streamed => ({
  type: 'thinking',
  payload: { message_id: 't1', delta: true, ...payload },
});

describe('a streamed answer', () => {
  it('grows by deltas until a whole text replaces it', () => {
    apply([], [answer({ message_id: 'm1', text: 'He' })]);
    // The parent is named by the second delta only, and the later whole text without one must keep
    // it.
    const rest = answer({ message_id: 'm1', text: 'llo', parent_tool_use_id: 'p1' });
    apply([status(7, 'turn_started')], [rest]);
    expect(state()).toMatchObject({
      turnId: '7',
      answers: { m1: { messageId: 'm1', text: 'Hello', parent: 'p1' } },
      order: ['m1'],
    });

    apply([], [answer({ message_id: 'm1', text: 'Bye', delta: false })]);
    expect(state()?.answers.m1).toMatchObject({ text: 'Bye', parent: 'p1' });
  });

  it('is gone once stored, and late deltas don’t bring it back', () => {
    apply([], [answer({ message_id: 'm1', text: 'a' }), answer({ message_id: 'm2', text: 'b' })]);
    // The stored message and a late delta for it share a batch: the stored one wins, and `m2` goes
    // on untouched.
    apply(
      [fakeEvent(1, 'message', { role: 'assistant', message_id: 'm1', text: 'a' })],
      [answer({ message_id: 'm1', text: 'late' })],
    );
    expect(state()).toMatchObject({ answers: { m2: { text: 'b' } }, order: ['m2'] });
    // `toMatchObject` lets extra keys pass, so the absence of `m1` needs its own check.
    expect(state()?.answers).not.toHaveProperty('m1');
  });

  it('without an id streams under its turn, again after it was stored', () => {
    apply([], [answer({ turn: 3, text: 'a' })]);
    apply([fakeEvent(1, 'message', { role: 'assistant', turn: 3, text: 'a' })]);
    expect(state()).toBeUndefined();

    // Unlike a message id, the key made from the turn can be used again after its text was stored.
    apply([], [answer({ turn: 3, text: 'b' })]);
    // Pruning at turn 3 keeps the text of turn 3; at turn 4 it goes, and the session's entry with
    // it.
    pruneStreaming(store, 's1', tracker, 3);
    expect(state()?.order).toEqual(['turn-3-assistant']);
    pruneStreaming(store, 's1', tracker, 4);
    expect(state()).toBeUndefined();
  });

  it('ends with its turn; what follows in the same batch starts anew', () => {
    apply([status(7, 'turn_started')], [answer({ message_id: 'm1', text: 'a' }), thought({})]);
    const stored = fakeEvent(8, 'message', { role: 'assistant', message_id: 'm1', text: 'a' });
    apply(
      [stored, status(9, 'turn_stopped'), status(10, 'turn_started')],
      [answer({ message_id: 'm2', text: 'b' })],
    );
    expect(state()).toMatchObject({ turnId: '10', order: ['m2'] });
    // The thought of turn 7 was never stored; the end of its turn is what removes it.
    expect(state()?.thinking).toEqual({});
  });
});

it('keeps when a thought began, and how long it took', () => {
  apply([], [thought({ text: 'Hm', summary_only: true })], 1_000);
  // The second delta arrives at 3,000 but leaves the start at 1,000. The duration is the 2,500
  // that the event reports, not the 2,000 between the two calls.
  apply([], [thought({ text: 'm' }), thought({ ended: true, duration_ms: 2_500 })], 3_000);
  const ended = {
    messageId: 't1',
    text: 'Hmm',
    startedAt: 1_000,
    ended: true,
    durationMs: 2_500,
    summaryOnly: true,
  };
  expect(state()?.thinking.t1).toEqual(ended);

  const listener = vi.fn();
  store.subscribe(listener);
  // Neither a repeated end nor one without a duration changes anything, so the known 2,500 stays
  // and nobody is told.
  apply([], [thought({ ended: true, duration_ms: 2_500 }), thought({ ended: true })]);
  expect(listener).not.toHaveBeenCalled();
  apply([], [thought({ ended: true, duration_ms: 3_000 })]);
  expect(state()?.thinking.t1).toEqual({ ...ended, durationMs: 3_000 });

  apply([fakeEvent(1, 'thinking', { message_id: 't1', text: 'Hmm' })]);
  expect(state()).toBeUndefined();
});

it('keeps the place that a thought and an answer share until both are stored', () => {
  // Thought and answer have the same id and take one place in the order. Storing the thought must
  // not remove that place while the answer still streams.
  apply([], [thought({ text: 'Hm' }), answer({ message_id: 't1', text: 'a' })]);
  apply([fakeEvent(1, 'thinking', { message_id: 't1', text: 'Hm' })]);
  expect(state()).toMatchObject({ answers: { t1: { text: 'a' } }, thinking: {}, order: ['t1'] });
});

it('wakes nobody for events that change no text', () => {
  apply([], [answer({ message_id: 'm1', text: 'a' })]);
  const listener = vi.fn();
  store.subscribe(listener);
  // Each event falls short in its own way: a tool call, a whole text equal to the shown one, a
  // user's message, a thought without an id, a queue change without a queue, and a message without
  // a payload.
  apply(
    [fakeEvent(1, 'tool', { tool_call_id: 'x' })],
    [
      answer({ message_id: 'm1', text: 'a', delta: false }),
      answer({ message_id: 'm3', text: 'a', role: 'user' }),
      thought({ message_id: undefined, text: 'a' }),
      { type: 'status', payload: { status: 'queue_changed' } },
      { type: 'message' },
    ],
  );
  // Without a turn to compare with, pruning leaves the text alone.
  pruneStreaming(store, 's1', tracker, undefined);
  expect(listener).not.toHaveBeenCalled();
});

it('keeps the latest queue beside the text, and forgets both with the session', () => {
  const queue = { items: [{ clientMsgId: 'c1' }] };
  apply([], [{ type: 'status', payload: { status: 'queue_changed', queue } }]);
  expect(selectQueue('s1')(store.getState())).toEqual(queue);
  // A queue alone makes no text entry, so the two are kept and read apart.
  expect(state()).toBeUndefined();

  removeSessionStreaming(store, 's1');
  expect(store.getState()).toEqual({ bySession: {}, queueBySession: {} });
});
