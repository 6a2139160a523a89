import type { Session } from '@qd/contracts/session.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { activeRunStates, isPausedOffline } from '#app/sessions/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import { usesLocalExecLink } from './usesLocalExecLink.ts';

export interface ExecAuthWatcherProps {
  session: Session;
  helper: HelperPort;
}

/** Starts the link of a running session whose tools work on this computer. Draws nothing. */
export function ExecAuthWatcher({ session, helper }: ExecAuthWatcherProps) {
  const app = useAppServices();
  const latestSession = useLatest(session);
  const { session_id: sessionId } = session;
  const usesLink = usesLocalExecLink(session);
  const isRunning = usesLink && activeRunStates.includes(session.state);
  // Without its link the session is soon paused: perhaps before the rest of this has loaded, or even
  // before a busy page has drawn it running. One that was paused from the start is the user's to connect.
  const [wasPaused] = useState(session.state === 'paused');
  const hasRun = isRunning || (!wasPaused && usesLink && isPausedOffline(session));
  const [isWanted, setIsWanted] = useState(hasRun);
  if (hasRun && !isWanted) setIsWanted(true);

  useEffect(() => {
    if (!isWanted) return undefined;
    let isGone = false;
    let end: (() => void) | undefined;
    void import('./takeUpLink.ts').then(({ takeUpLink }) => {
      if (isGone) return;
      end = takeUpLink(app, { helper, sessionId, task: () => latestSession.current });
    });
    return () => {
      isGone = true;
      end?.();
    };
  }, [app, helper, sessionId, isWanted, latestSession]);
  return null;
}
