import type { RunHeadRow } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import { turnPhase, turnStatusText, type TurnPhase } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';

export interface RunStatusProps {
  /** Of the last run. */
  head: RunHeadRow | undefined;
  isLive: (head: RunHeadRow) => boolean;
}

/** Tells by ear when the agent begins, waits for the user or is done. What was before stays unsaid. */
export function RunStatus({ head, isLive }: RunStatusProps) {
  const t = useT();
  const phase = head && turnPhase(isLive(head), head.end, head.approvals);
  const [heard, setHeard] = useState({ phase, isNews: false });
  if (phase !== heard.phase) {
    setHeard({ phase, isNews: isAtWork(phase) || isAtWork(heard.phase) });
  }
  return (
    <div className="sr-only" role="status">
      {heard.isNews && phase && t(turnStatusText(phase))}
    </div>
  );
}

function isAtWork(phase: TurnPhase | undefined): boolean {
  return phase === 'run' || phase === 'wait';
}
