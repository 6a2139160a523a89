import type { TurnEnd } from '@qd/core/domain/events/turnEnd.ts';
import type { StreamingState } from '@qd/core/stores/streaming.ts';
import type { ErrorRow, TimelineRow, TimelineRowKind } from '@qd/core/timeline/rows.ts';

const AFTER_AN_ERROR: readonly TimelineRowKind[] = ['turnGap', 'runHead', 'status', 'result'];

/** The error with which the transcript ends, if it ends with one. */
export function trailingError(rows: readonly TimelineRow[]): ErrorRow | undefined {
  const last = rows.findLast(({ kind }) => !AFTER_AN_ERROR.includes(kind));
  return last?.kind === 'error' ? last : undefined;
}

/** How the last turn ended. Nothing while a user message waits for its turn. */
export function lastTurnEnd(rows: readonly TimelineRow[]): TurnEnd | undefined {
  const last = rows.findLast(({ kind }) => ['turnGap', 'runHead', 'user'].includes(kind));
  return last?.kind === 'turnGap' || last?.kind === 'runHead' ? last.end : undefined;
}

/** Whether the agent itself is writing or thinking, not only a subagent. */
export function hasTopLevelStream({ order, answers, thinking }: StreamingState): boolean {
  return order.some((key) => {
    const answer = answers[key];
    const thought = thinking[key];
    return (thought && !thought.parent) || (answer?.text && !answer.parent);
  });
}

/** Whether the agent itself is thinking at this moment. */
export function hasOpenThought(state: StreamingState | undefined): boolean {
  return Object.values(state?.thinking ?? {}).some(({ ended, parent }) => !ended && !parent);
}

/** Whether the agent itself is writing an answer at this moment. */
export function hasOpenAnswer(state: StreamingState | undefined): boolean {
  return Object.values(state?.answers ?? {}).some(({ text, parent }) => text && !parent);
}
