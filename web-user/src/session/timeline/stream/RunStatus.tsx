import { serviceNow } from '@qd/browser/serviceClock.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { ErrorRow, RunHeadRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useRef, useState } from 'react';
import { createPageMemory } from '#app/pageMemory.ts';
import { isRequestInView } from '#app/requests/index.ts';
import { turnPhase, turnStatusText, type TurnPhase } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { announce } from '#kit/ui/index.ts';
import { useErrorText } from '../notes/useErrorText.ts';

/** A queued message begins its turn sooner than this after the last one's end. */
const SETTLE_MS = 500;

const NEW_MS = 60_000;

/** Runs whose end this page has told. */
const told = createPageMemory<true>();

export interface RunStatusProps {
  /** Of the last run. */
  head: RunHeadRow | undefined;
  isLive: (head: RunHeadRow) => boolean;
  /** With which the transcript ends. */
  error: ErrorRow | undefined;
  /** When the chat was made. */
  madeAt: string | undefined;
}

/**
 * Tells by ear when the agent begins, waits for the user or has ended, and why it failed. What was before
 * stays unsaid, unless the chat is new, and what follows at once becomes one sentence.
 */
export function RunStatus({ head, isLive, error, madeAt }: RunStatusProps) {
  const t = useT();
  const phase = head && knownPhase(head, isLive(head));
  const runId = head?.runId;
  const [heard, setHeard] = useState(() => ({
    phase: isNew(madeAt) ? undefined : phase,
    isNews: false,
  }));
  if (phase && phase !== heard.phase) {
    const isFirst = isNew(madeAt) && runId !== undefined && !told.get(runId);
    setHeard({ phase, isNews: isAtWork(phase) || isAtWork(heard.phase) || isFirst });
  }

  const isEnd = !isAtWork(phase);
  const reason = useErrorText(error)?.text;
  const words = phase && heard.isNews ? t(turnStatusText(phase)) : '';
  const sentence = words && isEnd && reason ? `${words}: ${reason}` : words;
  const unsaid = useRef<{ runId?: string; phase?: TurnPhase; sentence: string; isEnd: boolean }[]>(
    [],
  );
  useEffect(() => {
    if (!sentence) return undefined;
    if (isEnd && runId !== undefined) told.set(runId, true);
    const ends = unsaid.current.filter((other) => other.isEnd && other.runId !== runId);
    unsaid.current = [...ends, { runId, phase, sentence, isEnd }];
    const timer = setTimeout(() => {
      // A request says itself that it waits.
      const news = unsaid.current.filter((one) => one.phase !== 'wait' || !isRequestInView());
      // Of a queue that has emptied, one “Done” tells enough.
      announce([...new Set(news.map((one) => one.sentence))].join(' · '));
      unsaid.current = [];
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [runId, phase, sentence, isEnd]);
  return null;
}

/** The first run of such a chat may have ended before its page was there. */
function isNew(madeAt: string | undefined): boolean {
  return serviceNow() - (parseTimeMs(madeAt) ?? 0) < NEW_MS;
}

/** The session rests a moment before the end of its run is told. Steered, the run goes on in another. */
function knownPhase(head: RunHeadRow, isActive: boolean): TurnPhase | undefined {
  if (!isActive && (!head.end || head.end === 'steer')) return undefined;
  return turnPhase(isActive, head.end, head.approvals);
}

function isAtWork(phase: TurnPhase | undefined): boolean {
  return phase === 'run' || phase === 'wait';
}
