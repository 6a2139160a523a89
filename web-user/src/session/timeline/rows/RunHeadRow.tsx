import { use, useState } from 'react';
import { turnDurationMs, turnPhase, turnStatusText } from '#app/sessions/index.ts';
import { useServiceNow } from '#app/useServiceNow.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { LiveLabel } from '../stream/LiveLabel.tsx';
import { useStreamed } from '../stream/streamSource.ts';
import { timelineTexts } from '../timelineTexts.ts';
import { hasOpenAnswer, hasOpenThought } from '../transcriptEnd.ts';
import { LiveRunContext, RunFoldContext, StreamContext } from './rowContexts.ts';
import type { RowProps } from './rowRenderer.ts';
import { RunHead } from './RunHead.tsx';
import { RunPart } from './RunPart.tsx';
import { hasOpenApproval } from './useRunFold.ts';

const CLOCK_STEP_MS = 500;

/** Heads the steps of a run: says how it stands, and folds them away. */
export function RunHeadRow({ row }: RowProps<'runHead'>) {
  const t = useT();
  const { isLive, label } = use(LiveRunContext);
  const fold = use(RunFoldContext);
  const stream = use(StreamContext);
  const isStreaming = useStreamed(stream, (state) => hasOpenThought(state) || hasOpenAnswer(state));

  const live = isLive(row);
  const phase = turnPhase(live, row.end, row.approvals);
  const hasSteps = row.process.length > 0;
  const [first] = useState({ isActive: live, hasSteps });
  const changes = useChanges(phase);
  const nowMs = useServiceNow(CLOCK_STEP_MS, phase === 'run' && hasSteps);

  if (!hasSteps) {
    // What the agent has written takes the place of this line.
    if (!live || isStreaming || label !== timelineTexts.thinking) return null;
    return (
      <RunPart kind="live" state={phase}>
        <LiveLabel label={t(timelineTexts.thinking)} />
      </RunPart>
    );
  }

  const open = fold.isOpen(row);
  const times = {
    startAt: row.startedAt,
    endAt: row.endedAt ?? (live ? undefined : row.lastAt),
    durationMs: row.durationMs,
    approvals: row.approvals,
  };
  return (
    <div
      className={classNames(
        'ar',
        'tl-run',
        'has-out',
        !first.isActive && 'is-history',
        first.isActive && !first.hasSteps && 'hd-in',
      )}
      data-state={phase}
    >
      <RunHead
        isOpen={open}
        onToggle={hasOpenApproval(row) ? undefined : () => fold.toggle(row)}
        isLanding={changes > 0}
        icon={phase === 'wait' ? 'shield' : undefined}
      >
        <span key={changes} className="ar-lb">
          {t(turnStatusText(phase, turnDurationMs(times, phase, nowMs)))}
        </span>
      </RunHead>
    </div>
  );
}

/** How often a value has changed since the row came into the page. */
function useChanges(value: unknown): number {
  const [seen, setSeen] = useState({ value, changes: 0 });
  if (seen.value !== value) setSeen({ value, changes: seen.changes + 1 });
  return seen.changes;
}
