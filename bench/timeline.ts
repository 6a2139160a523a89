import type { PersistedEvent } from '@qd/contracts/events.ts';
import { SubagentViews } from '@qd/core/domain/subagents/subagents.ts';
import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import { atShare, type Figure, figures } from './figure.ts';
import { FOLD_LIMITS } from './limits.ts';

/**
 * Shows that an event costs the same however long its turn is: behind 50,000 stored events, a running
 * turn grows to some length, and then by the events that count.
 */

const ROUNDS = 5;
const STORED = 50_000;
const MEASURED = 500;
const STORED_TURN_LENGTH = 25;
const SHORT_TURN = 100;
const LONG_TURN = 10_000;

export default async function measureFolding(): Promise<Figure[]> {
  measureRound(); // lets the engine compile everything first
  const event = Array.from({ length: ROUNDS }, measureRound);
  return figures(`running turn of ${LONG_TURN} events`, FOLD_LIMITS, { event });
}

/** How many times as long an event of the long turn takes. */
function measureRound(): number {
  const deriver = new TimelineDeriver();
  const subagents = new SubagentViews();
  let seq = 0;
  const next = ([type, payload]: Entry): PersistedEvent => {
    seq += 1;
    const created_at = new Date(Date.UTC(2026, 0, 1) + seq * 1000).toISOString();
    return { session_id: 's1', seq, type, payload, created_at };
  };
  // The list of all rows is left out. A page copies it in less than 0.1 ms, Node in ten times that.
  const append = (entries: Entry[]) => {
    const events = entries.map(next);
    const startedAt = performance.now();
    deriver.append(events);
    subagents.update(deriver.blocks);
    return performance.now() - startedAt;
  };
  const measureTurn = (length: number) => {
    const entryAt = workAt(`t${length}`);
    const entries = Array.from({ length: length + MEASURED }, (_, at) => entryAt(at));
    append([['status', { status: 'turn_started' }], ...entries.slice(0, length)]);
    const times = entries.slice(length).map((entry) => append([entry]));
    append([['status', { status: 'turn_completed' }]]);
    return atShare(times, 0.5);
  };

  append(Array.from({ length: STORED }, (_, at) => storedEntry(at)));
  const shortMs = measureTurn(SHORT_TURN);
  return measureTurn(LONG_TURN) / shortMs;
}

type Entry = [type: string, payload: object];

/** Turns of a message, thinking, tool calls of the agent and of a subagent, and an answer. */
function storedEntry(position: number): Entry {
  const turn = Math.floor(position / STORED_TURN_LENGTH);
  const step = position % STORED_TURN_LENGTH;
  const hasSubagent = turn % 10 === 0;
  switch (step) {
    case 0:
      return ['message', { role: 'user', text: 'Go on', clientMsgId: `c${turn}` }];
    case 1:
      return ['status', { status: 'turn_started', turn }];
    case 2:
      return ['thinking', { message_id: `t${turn}`, text: 'Hm', duration_ms: 4000 }];
    case 3:
      return ['tool', { tool_call_id: `task${turn}`, tool: hasSubagent ? 'Task' : 'Read' }];
    case STORED_TURN_LENGTH - 2:
      return ['message', answer(`m${turn}`)];
    case STORED_TURN_LENGTH - 1:
      return ['status', { status: 'turn_completed', turn }];
    default:
      return ['tool', call(`call${turn}`, step, hasSubagent ? `task${turn}` : undefined)];
  }
}

/** Tool calls, with words between them. */
function workAt(name: string): (position: number) => Entry {
  return (position) =>
    position % 11 === 10
      ? ['message', answer(`${name}-m${position}`)]
      : ['tool', { ...call(name, position), step_id: `${name}-${Math.floor(position / 11)}` }];
}

function answer(messageId: string): object {
  return { role: 'assistant', message_id: messageId, text: 'All tests pass. '.repeat(50) };
}

/** Every second event ends the call that the one before began. */
function call(name: string, position: number, parent?: string): object {
  return {
    tool_call_id: `${name}-${position - (position % 2)}`,
    tool: 'Bash',
    phase: position % 2 === 0 ? 'started' : 'finished',
    input: { command: 'npm test' },
    parent_tool_use_id: parent,
  };
}
