import { describe, expect, it } from 'vitest';
import { fakeEvent } from '../../testing/fixtures.ts';
import {
  conversationReducer,
  hasSessionWideAllow,
  INITIAL_CONVERSATION,
  type ConversationAction,
  type ConversationState,
} from './conversation.ts';
import type { StreamEvent } from '../events/streamEvent.ts';

const NOW = 5000;

/** The state after some actions, all at `NOW`. */
function after(...actions: ConversationAction[]): ConversationState {
  return actions.reduce(
    (state, action) => conversationReducer(state, action, NOW),
    INITIAL_CONVERSATION,
  );
}

const stored = (seq: number, type: string, payload: unknown): ConversationAction => ({
  type: 'persistent',
  msg: fakeEvent(seq, type, payload),
});
const status = (seq: number, name: string, reason?: string) =>
  stored(seq, 'status', { status: name, reason });
const streamed = (ev: StreamEvent): ConversationAction => ({ type: 'ephemeral', ev });
const send: ConversationAction = { type: 'send', clientMsgId: 'c1', text: 'Hi', startedAt: 1000 };
const echo = stored(1, 'message', { role: 'user', clientMsgId: 'c1' });
const sent = (fields = {}): ConversationAction => ({
  type: 'sendResult',
  clientMsgId: 'c1',
  status: 'sent',
  ...fields,
});

it('puts older events in front, each once and in order', () => {
  const older = [5, 3, 3, 9].map((seq) => fakeEvent(seq, 'message', { message_id: `m${seq}` }));
  const state = after(stored(8, 'message', {}), { type: 'prepend', msgs: older });

  expect(state.persisted.map(({ seq }) => seq)).toEqual([3, 5, 8]);
  expect(state.doneMessageIds).toEqual(new Set(['m3', 'm5']));
  expect(state.maxSeq).toBe(8);
});

describe('an answer that streams', () => {
  const delta = (text: string, fields = {}) =>
    streamed({ type: 'message', payload: { role: 'assistant', text, delta: true, ...fields } });

  it('grows until its stored copy takes its place', () => {
    const streaming = after(
      delta('He', { message_id: 'm1', parent_tool_use_id: 'call1' }),
      delta('llo', { message_id: 'm1' }),
    );
    expect(streaming.streams.get('m1')).toMatchObject({ text: 'Hello', parent: 'call1' });

    const done = conversationReducer(
      streaming,
      stored(1, 'message', { role: 'assistant', message_id: 'm1' }),
      NOW,
    );
    expect(done.streams.size).toBe(0);
    expect(conversationReducer(done, delta('!', { message_id: 'm1' }), NOW)).toBe(done);
  });

  it('gives way to its stored copy without an id, too', () => {
    const streaming = after(delta('Hello', { turn: 2 }));
    expect([...streaming.streams.keys()]).toEqual(['turn-2-assistant']);

    const done = stored(1, 'message', { role: 'assistant', turn: 2 });
    expect(conversationReducer(streaming, done, NOW).streams.size).toBe(0);
  });
});

it('keeps a thought that ended, and lets it go on', () => {
  const thinking = (payload: object) =>
    streamed({ type: 'thinking', payload: { message_id: 'm1', ...payload } });
  const ended = [
    thinking({ text: 'H', delta: true, parent_tool_use_id: 'call1' }),
    thinking({ text: 'm', delta: true }),
    thinking({ ended: true, duration_ms: 70 }),
  ];
  const thought = { key: 'm1', text: 'Hm', startedAt: NOW, parent: 'call1' };

  expect(after(...ended).thinks.get('m1')).toEqual({ ...thought, ended: true, durationMs: 70 });
  expect(after(...ended, thinking({ text: '!', delta: true })).thinks.get('m1')).toEqual({
    ...thought,
    text: 'Hm!',
  });
});

describe('the start of a turn that was sent from here', () => {
  it.each([
    { why: 'is when the user sent', actions: [send], start: 1000 },
    {
      why: 'is now for another try',
      actions: [send, sent({ status: 'failed' }), send],
      start: NOW,
    },
    { why: 'is unknown while a turn runs', actions: [status(1, 'turn_started'), send] },
    {
      why: 'is unknown while the work of a steered turn goes on',
      actions: [status(1, 'turn_started'), status(2, 'turn_stopped', 'steered'), send],
    },
    { why: 'goes when sending failed', actions: [send, sent({ status: 'failed' })] },
    {
      why: 'goes when the service holds the message',
      actions: [send, sent({ awaitingPlan: true })],
    },
    { why: 'goes when the turn ends', actions: [send, status(1, 'turn_completed')] },
    {
      why: 'stays when a newer message steers the turn',
      actions: [send, status(1, 'turn_stopped', 'steered')],
      start: 1000,
    },
    {
      why: 'stays when the message is stored before the service answers',
      actions: [send, echo, sent()],
      start: 1000,
    },
    {
      why: 'goes when the message is stored before the service says that it holds it',
      actions: [send, echo, sent({ awaitingPlan: true })],
    },
  ])('$why', ({ actions, start }) => {
    expect(after(...actions).localTurnStart).toBe(start);
  });
});

it('forgets the error of a message that is sent again, and the message once it is stored', () => {
  const retried = after(send, sent({ status: 'failed', error: 'Offline' }), send);
  expect(retried.outbox).toEqual([{ clientMsgId: 'c1', text: 'Hi', status: 'sending' }]);

  expect(conversationReducer(retried, echo, NOW).outbox).toEqual([]);
});

it('takes only failed messages over when a session opens', () => {
  const left = after(
    send,
    { ...send, clientMsgId: 'c2' },
    { type: 'sendResult', clientMsgId: 'c2', status: 'failed' },
    streamed({ type: 'status', payload: { status: 'queue_changed', queue: { items: [] } } }),
    streamed({ type: 'message', payload: { role: 'assistant', text: 'He' } }),
  );
  const opened = after({ type: 'hydrate', state: left });

  expect(opened.outbox.map(({ clientMsgId }) => clientMsgId)).toEqual(['c2']);
  expect(opened).toEqual({ ...INITIAL_CONVERSATION, outbox: opened.outbox });
});

it.each<{ why: string; action: ConversationAction }>([
  { why: 'an event that is stored already', action: status(3, 'turn_completed') },
  {
    why: 'newer events among older ones',
    action: { type: 'prepend', msgs: [fakeEvent(4, 'x', {})] },
  },
  {
    why: 'an answer to nothing',
    action: { type: 'answerResult', approvalId: 'a', status: 'done' },
  },
  { why: 'a message that is not in the outbox', action: { type: 'unsend', clientMsgId: 'c9' } },
  { why: 'an update without payload', action: streamed({ type: 'message' }) },
])('stays the same object after $why', ({ action }) => {
  const state = after(status(3, 'turn_started'));
  expect(conversationReducer(state, action, NOW)).toBe(state);
});

describe('an allowance for the whole task', () => {
  const answer: ConversationAction = {
    type: 'answer',
    approvalId: 'a1',
    decision: 'allow',
    scope: 'session',
  };
  const result = (outcome: 'done' | 'failed'): ConversationAction => ({
    type: 'answerResult',
    approvalId: 'a1',
    status: outcome,
  });
  const resolved = { status: 'approval_resolved', approval_id: 'a1', approval_scope: 'session' };

  it.each([
    { why: 'is being given', actions: [answer], allowed: true },
    { why: 'failed', actions: [answer, result('failed')], allowed: false },
    {
      why: 'came after its time-out',
      actions: [answer, result('failed'), result('done')],
      allowed: true,
    },
    { why: 'was given elsewhere', actions: [stored(1, 'status', resolved)], allowed: true },
    {
      why: 'was refused elsewhere',
      actions: [stored(1, 'status', { ...resolved, decision: 'deny' })],
      allowed: false,
    },
  ])('that $why counts: $allowed', ({ actions, allowed }) => {
    expect(hasSessionWideAllow(after(...actions))).toBe(allowed);
  });
});
