import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import type { LiveRun } from '../rows/rowContexts.ts';
import { isToolRunning } from '../toolState.ts';

export interface LastRun {
  head?: RunHeadRow;
  /** Nothing but its answer stands behind the last step. */
  atEnd: boolean;
  /** The last step is a tool call that hasn't ended. */
  toolRunning: boolean;
}

/** The last run of a session, and how far it is. */
export function findLiveRun(rows: readonly TimelineRow[]): LastRun {
  const at = rows.findLastIndex(({ kind }) => kind === 'runHead');
  const head = rows[at] as RunHeadRow | undefined;
  if (!head) return { atEnd: false, toolRunning: false };

  const process = new Set(head.process);
  let atEnd = true;
  let last: TimelineRow | undefined;
  for (const row of rows.slice(at + 1)) {
    if (process.has(row.key)) {
      last = row;
      atEnd = true;
    } else if (!isOutcome(row)) {
      atEnd = false;
    }
  }
  return { head, atEnd, toolRunning: last !== undefined && isAtWork(last) };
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

function isOutcome(row: TimelineRow): boolean {
  if (row.kind === 'actionGroup') return row.spawn === true;
  return row.kind === 'answerChunk' || row.kind === 'media' || row.kind === 'result';
}

function isAtWork(row: TimelineRow): boolean {
  if (row.kind === 'actionGroup') return row.tools.some(isToolRunning);
  return row.kind === 'subagent' && isToolRunning(row.tool);
}
