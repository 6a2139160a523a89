import type { Session } from '@qd/contracts/session.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { Suspense, useState } from 'react';
import { latePart, NothingMissing } from '#app/late-parts/index.ts';
import { activeRunStates, isPausedOffline } from '#app/sessions/index.ts';
import { usesLocalExecLink } from './usesLocalExecLink.ts';

export interface ExecAuthWatcherProps {
  session: Session;
  helper: HelperPort;
}

const LinkStarter = latePart(
  async () => (await import('./LinkStarter.tsx')).LinkStarter,
  NothingMissing,
);

/** Starts the link of a running session whose tools work on this computer. Draws nothing. */
export function ExecAuthWatcher(props: ExecAuthWatcherProps) {
  const { session } = props;
  const usesLink = usesLocalExecLink(session);
  const isRunning = usesLink && activeRunStates.includes(session.state);
  // Without its link the session is soon paused: perhaps before the rest of this has loaded, or even
  // before a busy page has drawn it running. One that was paused from the start is the user's to connect.
  const [wasPaused] = useState(session.state === 'paused');
  const hasRun = isRunning || (!wasPaused && usesLink && isPausedOffline(session));
  const [isWanted, setIsWanted] = useState(hasRun);
  if (hasRun && !isWanted) setIsWanted(true);

  return <Suspense>{usesLink && isWanted && <LinkStarter {...props} />}</Suspense>;
}
