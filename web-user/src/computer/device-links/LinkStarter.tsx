import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import type { ExecAuthWatcherProps } from './ExecAuthWatcher.tsx';
import { takeUpLink } from './takeUpLink.ts';

/** Starts the session's link while its page is open. Draws nothing. */
export function LinkStarter({ session, helper }: ExecAuthWatcherProps) {
  const app = useAppServices();
  const latestSession = useLatest(session);
  const { session_id: sessionId } = session;

  useEffect(
    () => takeUpLink(app, { helper, sessionId, task: () => latestSession.current }),
    [app, helper, sessionId, latestSession],
  );
  return null;
}
