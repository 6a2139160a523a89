import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import type { LiveRun } from '../rows/rowContexts.ts';
import { isToolRunning } from '../toolState.ts';

export interface LastRun {
  head?: RunHeadRow;
  /** Nothing but its answer, and those of the user, stands behind the last step. */
  atEnd: boolean;
  /** The last step is a tool call that hasn't ended. */
  toolRunning: boolean;
}

/** The last run of a session, and how far it is. */
export function findLiveRun(rows: readonly TimelineRow[]): LastRun {
  const at = rows.findLastIndex(({ kind }) => kind === 'runHead');
  const head = rows[at] as RunHeadRow | undefined;
  if (!head) return { atEnd: false, toolRunning: false };

  // What the user has written since is for the next run, also when this one never got an end.
  if (rows.slice(at).some(isConfirmedMessage)) return { atEnd: false, toolRunning: false };

  // From the end, where the last step is: a run may have thousands.
  const isStep = ({ key }: TimelineRow) => head.process.lastIndexOf(key) !== -1;
  let atEnd = true;
  for (let index = rows.length - 1; index > at; index -= 1) {
    const row = rows[index]!;
    if (isStep(row)) return { head, atEnd, toolRunning: isAtWork(row) };
    if (!isOutcome(row)) atEnd = false;
  }
  return { head, atEnd, toolRunning: false };
}

/** `isSessionActive` is unknown while the session isn't loaded. */
export function liveRunPredicate(
  lastRunId: string | undefined,
  isSessionActive: boolean | undefined,
): Pick<LiveRun, 'isLive'> {
  if (isSessionActive === undefined) return { isLive: ({ end }) => !end };
  return {
    isLive({ end, local, approvals, runId }) {
      if (end) return false;
      return Boolean(
        local ||
        approvals.some(({ resolved }) => !resolved) ||
        (isSessionActive && runId === lastRunId),
      );
    },
  };
}

function isConfirmedMessage(row: TimelineRow): boolean {
  return row.kind === 'user' && row.outbox === undefined;
}

function isOutcome(row: TimelineRow): boolean {
  if (row.kind === 'actionGroup') return row.spawn === true;
  return ['answerChunk', 'media', 'result', 'approval'].includes(row.kind);
}

function isAtWork(row: TimelineRow): boolean {
  if (row.kind === 'actionGroup') return row.tools.some(isToolRunning);
  return row.kind === 'subagent' && isToolRunning(row.tool);
}
