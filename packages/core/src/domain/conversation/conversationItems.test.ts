/*
 * Checks how a conversation state becomes the list of items on the page, and which approval
 * requests are shown. Hand-made states fix the order, the turn head and the nesting of subagent
 * work. A property test feeds random logs through the reducer, and compares the result built up
 * step by step with one derived afresh.
 */
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { arbitraryLog } from '../../testing/arbitraryLog.ts';
import { fakeEvent } from '../../testing/fixtures.ts';
import {
  conversationReducer,
  INITIAL_CONVERSATION,
  type ConversationState,
} from './conversation.ts';
import {
  deriveConversationItems,
  openApprovalRows,
  withoutDelayedApprovals,
} from './conversationItems.ts';
import type { ApprovalItem, TimelineItem } from '../fold/timelineItem.ts';

const started = fakeEvent(1, 'status', { status: 'turn_started' });
const task = fakeEvent(2, 'tool', { tool_call_id: 'call1', tool: 'Task' });

function conversation(fields: Partial<ConversationState>): ConversationState {
  return { ...INITIAL_CONVERSATION, ...fields };
}
const keysOf = (items: readonly TimelineItem[]) => items.map(({ key }) => key);

it('shows what streams, then what is being sent, then the turn that it begins', () => {
  // Two entries must leave no item: `m2` is empty once its leaked tool markup is stripped, and
  // `qd_limit_continue_1` is an automatic resume. `tn-local` comes last because no stored turn is
  // open while `c1` is in flight.
  const state = conversation({
    persisted: [fakeEvent(1, 'message', { role: 'assistant', text: 'Hi' })],
    streams: new Map([
      ['m1', { key: 'm1', role: 'assistant', text: 'He' }],
      ['m2', { key: 'm2', role: 'assistant', text: '<invoke name="a">' }],
    ]),
    thinks: new Map([['m3', { key: 'm3', text: 'Hm' }]]),
    outbox: [
      { clientMsgId: 'c1', text: 'Go', status: 'sending' },
      { clientMsgId: 'qd_limit_continue_1', text: 'Continue', status: 'sending' },
    ],
    localTurnStart: 0,
  });

  expect(keysOf(deriveConversationItems(state))).toEqual([
    's1',
    'e-m1',
    'e-th-m3',
    'o-c1',
    'tn-local',
  ]);
});

it('lets a running turn begin when the user sent', () => {
  // A start of 0 is a valid time, the epoch, and must not be taken for a missing one. The stored
  // head keeps its key `tn1` and changes only its time.
  const state = conversation({ persisted: [started, task], localTurnStart: 0 });
  expect(deriveConversationItems(state)[0]).toMatchObject({
    key: 'tn1',
    at: '1970-01-01T00:00:00.000Z',
  });
});

it('puts the work of a subagent below its call, but nothing that came before it', () => {
  const work = (seq: number) =>
    fakeEvent(seq, 'thinking', { message_id: `m${seq}`, parent_tool_use_id: 'call1' });
  // `work(1)` names `call1` as its parent but stands before it, so it stays at the top level. The
  // stored `work(3)` and the streamed `m4` both go below the call.
  const state = conversation({
    persisted: [work(1), task, work(3)],
    thinks: new Map([['m4', { key: 'm4', text: 'Hm', parent: 'call1' }]]),
  });

  // Twice: the children of one call must not end up in the next.
  deriveConversationItems(state);
  const [before, call, ...rest] = deriveConversationItems(state);
  expect(before?.key).toBe('s1');
  expect(call?.kind === 'tool' && keysOf(call.children ?? [])).toEqual(['s3', 'e-th-m4']);
  expect(rest).toEqual([]);
});

it('gives the same items event by event as for the whole conversation', async () => {
  const answer = { type: 'answer', approvalId: 'ask1', decision: 'allow' } as const;
  await fc.assert(
    fc.property(arbitraryLog, fc.nat(80), (log, answeredAt) => {
      let state = INITIAL_CONVERSATION;
      for (const msg of log) {
        state = conversationReducer(state, { type: 'persistent', msg }, 0);
        // The answer comes at a random point, or not at all if no event has that seq. It makes a
        // new `answers` map, so the kept fold no longer fits and has to be rebuilt.
        if (msg.seq === answeredAt) state = conversationReducer(state, answer, 0);
        // Deriving after each event makes the kept fold grow bit by bit; without this call the
        // test would not exercise that path.
        deriveConversationItems(state);
      }
      // What is kept is found by the identity of the first event. The clone has new objects, so
      // its whole log is folded from scratch.
      const copy = { ...state, persisted: structuredClone(log) };
      expect(deriveConversationItems(state)).toEqual(deriveConversationItems(copy));
    }),
    { numRuns: 100 },
  );
});

describe('requests', () => {
  const request = (id: string, fields: Partial<ApprovalItem>): ApprovalItem => ({
    kind: 'approval',
    key: id,
    approval: { approval_id: id, kind: 'permission' },
    resolved: false,
    ...fields,
  });
  const items = [
    request('new', {}),
    request('due', {}),
    request('question', { approval: { approval_id: 'question', kind: 'question' } }),
    request('mail', { approval: { approval_id: 'mail', kind: 'permission', action: {} } }),
    request('resolved', { resolved: true }),
    request('stale', { local: { decision: 'allow', status: 'conflict' } }),
  ];

  it('are open until they are resolved here or elsewhere', () => {
    expect(keysOf(openApprovalRows(items))).toEqual(['new', 'due', 'question', 'mail']);
  });

  it('for a permission wait for their time', () => {
    // At time 100 `due` has just been reached, as the limit is inclusive, while `new` and `stale`
    // wait until 101. The others also have 101 but pass at once: a question is no permission,
    // `mail` carries an action, and `resolved` is settled.
    const times = new Map(items.map(({ key }) => [key, key === 'due' ? 100 : 101]));
    expect(keysOf(withoutDelayedApprovals(items, times, 100))).toEqual([
      'due',
      'question',
      'mail',
      'resolved',
    ]);
  });
});
