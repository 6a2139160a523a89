import type { Session } from '@qd/contracts/session.ts';
import { useMemo } from 'react';
import {
  forkTexts,
  lastForkPoint,
  useForkPoints,
  useForkSession,
} from '#app/session-actions/index.ts';
import { sessionViewTexts } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { AnswerEnv } from '../../timeline/index.ts';

export interface SessionForks {
  /** For the replies in the transcript. */
  entry?: AnswerEnv['fork'];
  /** The reply from which the whole chat can be forked. */
  lastSeq?: number;
  /** Why it can't be. */
  why?: string;
  /** Forks from there. */
  forkLast?: () => void;
}

/** How the open session can be forked. `isOffered` tells whether its agent can do that at all. */
export function useSessionForks(session: Session | undefined, isOffered: boolean): SessionForks {
  const t = useT();
  const fork = useForkSession();
  const latest = useLatest(session);
  const points = useForkPoints(session?.session_id ?? '');
  const isThere = isOffered && session !== undefined && session.state !== 'archived';
  const isBlocked = session?.fork_supported === false;

  return useMemo(() => {
    if (!isThere) return { why: t(sessionViewTexts.forkUnsupported) };
    const onFork = (seq: number) => {
      if (latest.current) void fork(latest.current, seq);
    };
    const lastSeq = lastForkPoint(points);
    return {
      entry: {
        blocked: isBlocked,
        hint: t(isBlocked ? forkTexts.localHint : forkTexts.tip),
        pointOf: (turn) => points.get(turn),
        onFork,
      },
      lastSeq,
      why: isBlocked ? t(forkTexts.localHint) : undefined,
      forkLast: isBlocked || lastSeq === undefined ? undefined : () => onFork(lastSeq),
    };
  }, [isThere, isBlocked, points, fork, latest, t]);
}
