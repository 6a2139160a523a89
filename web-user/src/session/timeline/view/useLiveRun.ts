import { sameElements } from '@qd/core/deepEqual.ts';
import { rowKey, type RunHeadRow, type TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { activeRunStates } from '#app/sessions/sessionState.ts';
import { NO_DIFFS, type FileDiff, type LiveRun } from '../rows/rowContexts.ts';
import { findLiveRun, liveRunPredicate, type LastRun } from '../stream/liveRun.ts';
import { timelineTexts } from '../timelineTexts.ts';

export interface SessionRun {
  /** Unknown while the session isn't loaded. */
  isSessionActive: boolean | undefined;
  last: LastRun;
  /** The last run is at work, and has steps or an answer to show. */
  hasLiveSteps: boolean;
  /** For the rows. */
  live: LiveRun;
}

const NO_PLANS: readonly string[] = [];

/** What the agent is doing at this moment, as far as the rows and the session's state tell. */
export function useLiveRun(
  sessionId: string,
  rows: readonly TimelineRow[],
  lastTurnFiles: readonly FileDiff[] | undefined,
): SessionRun {
  const { stores } = useAppServices();
  const state = useStore(stores.sessions, ({ byId }) => byId.get(sessionId)?.state);
  const isSessionActive = state && activeRunStates.includes(state);

  const last = useMemo(() => findLiveRun(rows), [rows]);
  const { head } = last;
  const lastRunId = head?.runId;
  const { isLive } = useMemo(
    () => liveRunPredicate(lastRunId, isSessionActive),
    [lastRunId, isSessionActive],
  );
  const hasAnswer = rows.findLast(({ kind }) => kind !== 'user')?.kind === 'answerChunk';
  const hasLiveSteps =
    head !== undefined &&
    isLive(head) &&
    (head.process.length > 0 || hasAnswer) &&
    head.approvals.every(({ resolved }) => resolved);

  const lastRunDiffs = useMemo(() => {
    if (!lastTurnFiles || lastTurnFiles.length === 0 || !head?.process.length) return NO_DIFFS;
    return { keys: head.process, diffs: lastTurnFiles };
  }, [lastTurnFiles, head]);
  const livePlans = useSameWhileEqual(head && isLive(head) ? plansOf(head) : NO_PLANS);
  const live = useMemo(
    (): LiveRun => ({
      isLive,
      livePlans,
      label: hasLiveSteps ? timelineTexts.planning : timelineTexts.thinking,
      lastRunDiffs,
    }),
    [isLive, livePlans, hasLiveSteps, lastRunDiffs],
  );
  return { isSessionActive, last, hasLiveSteps, live };
}

function plansOf({ turnId, process }: RunHeadRow): readonly string[] {
  const start = rowKey(turnId, 'plan', '');
  return process.filter((key) => key.startsWith(start));
}

function useSameWhileEqual(list: readonly string[]): readonly string[] {
  const [kept, setKept] = useState(list);
  if (sameElements(kept, list)) return kept;
  setKept(list);
  return list;
}
