import type { ErrorRow, RunHeadRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useRef, useState } from 'react';
import { turnPhase, turnStatusText, type TurnPhase } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { announce } from '#kit/ui/index.ts';
import { useErrorText } from '../notes/useErrorText.ts';

/** A queued message begins its turn sooner than this after the last one's end. */
const SETTLE_MS = 500;

export interface RunStatusProps {
  /** Of the last run. */
  head: RunHeadRow | undefined;
  isLive: (head: RunHeadRow) => boolean;
  /** With which the transcript ends. */
  error: ErrorRow | undefined;
}

/**
 * Tells by ear when the agent begins, waits for the user or has ended, and why it failed. What was before
 * stays unsaid, and what follows at once becomes one sentence.
 */
export function RunStatus({ head, isLive, error }: RunStatusProps) {
  const t = useT();
  const phase = head && knownPhase(head, isLive(head));
  const [heard, setHeard] = useState({ phase, isNews: false });
  if (phase && phase !== heard.phase) {
    setHeard({ phase, isNews: isAtWork(phase) || isAtWork(heard.phase) });
  }

  const isEnd = !isAtWork(phase);
  const reason = useErrorText(error)?.text;
  const words = phase && heard.isNews ? t(turnStatusText(phase)) : '';
  const sentence = words && isEnd && reason ? `${words}: ${reason}` : words;
  const runId = head?.runId;
  const unsaid = useRef<{ runId?: string; sentence: string; isEnd: boolean }[]>([]);
  useEffect(() => {
    if (!sentence) return undefined;
    const ends = unsaid.current.filter((other) => other.isEnd && other.runId !== runId);
    unsaid.current = [...ends, { runId, sentence, isEnd }];
    const timer = setTimeout(() => {
      announce(unsaid.current.map((news) => news.sentence).join(' · '));
      unsaid.current = [];
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [runId, sentence, isEnd]);
  return null;
}

/** The session rests a moment before the end of its run is told. Steered, the run goes on in another. */
function knownPhase(head: RunHeadRow, isActive: boolean): TurnPhase | undefined {
  if (!isActive && (!head.end || head.end === 'steer')) return undefined;
  return turnPhase(isActive, head.end, head.approvals);
}

function isAtWork(phase: TurnPhase | undefined): boolean {
  return phase === 'run' || phase === 'wait';
}
