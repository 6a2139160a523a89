import type { PersistedEvent } from '@qd/contracts/events.ts';
import { SubagentViews } from '@qd/core/domain/subagents.ts';
import { TimelineDeriver } from '@qd/core/domain/timelineDeriver.ts';
import { type Figure, figures } from './figure.ts';
import { FOLD_LIMITS } from './limits.ts';

/**
 * Shows that an event costs the same however long its session is: 500 or 50,000 stored events. The
 * list of all rows is copied when somebody reads it, and grows with the session.
 */

const APPENDED = 3000;
const TURN_LENGTH = 25;

export default async function measureFolding(): Promise<Figure[]> {
  measure(5000); // lets the engine compile everything first
  return [500, 50_000].flatMap(measure);
}

function measure(storedEvents: number): Figure[] {
  const log = Array.from({ length: storedEvents + APPENDED }, (_, position) => eventAt(position));
  const deriver = new TimelineDeriver();
  const subagents = new SubagentViews();
  const append = (events: PersistedEvent[]) => {
    deriver.append(events);
    subagents.update(deriver.blocks);
  };

  const loadMs = timeOf(() => append(log.slice(0, storedEvents)));
  const appendMs: number[] = [];
  const readMs: number[] = [];
  for (const event of log.slice(storedEvents)) {
    appendMs.push(timeOf(() => append([event])));
    readMs.push(timeOf(() => deriver.rows()));
  }
  return figures(`${storedEvents} events`, FOLD_LIMITS, {
    append: 1000 * median(appendMs),
    read: 1000 * median(readMs),
    load: (1000 * loadMs) / storedEvents,
  });
}

/** Turns of a message, thinking, tool calls of the agent and of a subagent, and an answer. */
function eventAt(position: number): PersistedEvent {
  const turn = Math.floor(position / TURN_LENGTH);
  const step = position % TURN_LENGTH;
  const seq = position + 1;
  const hasSubagent = turn % 10 === 0;
  const event = (type: string, payload: object): PersistedEvent => ({
    session_id: 's1',
    seq,
    type,
    payload,
    created_at: new Date(Date.UTC(2026, 0, 1) + seq * 1000).toISOString(),
  });

  if (step === 0) return event('message', { role: 'user', text: 'Go on', clientMsgId: `c${turn}` });
  if (step === 1) return event('status', { status: 'turn_started', turn });
  if (step === 2)
    return event('thinking', { message_id: `t${seq}`, text: 'Hm', duration_ms: 4000 });
  if (step === 3)
    return event('tool', { tool_call_id: `task${turn}`, tool: hasSubagent ? 'Task' : 'Read' });
  if (step === TURN_LENGTH - 2) {
    const text = 'All tests pass. '.repeat(50);
    return event('message', { role: 'assistant', message_id: `m${seq}`, text });
  }
  if (step === TURN_LENGTH - 1) return event('status', { status: 'turn_completed', turn });
  return event('tool', {
    tool_call_id: `call${seq - (step % 2)}`,
    tool: 'Bash',
    phase: step % 2 === 0 ? 'started' : 'finished',
    input: { command: 'npm test' },
    parent_tool_use_id: hasSubagent ? `task${turn}` : undefined,
  });
}

function timeOf(run: () => void): number {
  const startedAt = performance.now();
  run();
  return performance.now() - startedAt;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
}
