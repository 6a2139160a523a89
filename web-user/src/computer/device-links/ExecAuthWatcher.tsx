import type { Session } from '@qd/contracts/session.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { useEffect, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { parseHelperError } from '#app/helperErrors.ts';
import { activeRunStates } from '#app/sessions/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import { enableAndStart, prepareLink } from './prepareLink.ts';
import { askExecAuth, RETRY_MS } from './reconnectLink.tsx';
import { usesLocalExecLink } from './usesLocalExecLink.ts';

const PREPARE_TRIES = 5;

/** The sessions whose links were begun or asked about, so that two panes don't ask twice. */
const takenUp = new WeakMap<HelperPort, Set<string>>();

export interface ExecAuthWatcherProps {
  session: Session;
  helper: HelperPort;
}

/** Starts the link of a running session whose tools work on this computer. Draws nothing. */
export function ExecAuthWatcher({ session, helper }: ExecAuthWatcherProps) {
  const app = useAppServices();
  const latestSession = useLatest(session);
  const { session_id: sessionId } = session;
  const isRunning = usesLocalExecLink(session) && activeRunStates.includes(session.state);
  // Without its link the session may soon be paused, which must not end the work on the link.
  const [isWanted, setIsWanted] = useState(isRunning);
  if (isRunning && !isWanted) setIsWanted(true);

  useEffect(
    () =>
      isWanted
        ? takeUpLink(app, { helper, sessionId, task: () => latestSession.current })
        : undefined,
    [app, helper, sessionId, isWanted, latestSession],
  );
  return null;
}

interface TakeUpOptions {
  helper: HelperPort;
  sessionId: string;
  task: () => Session;
}

/** Returns the end of it. Until the link has been dealt with, the next one begins anew. */
function takeUpLink(
  app: AppServices,
  { helper, sessionId, task }: TakeUpOptions,
): (() => void) | undefined {
  const sessions = takenUp.get(helper) ?? new Set<string>();
  takenUp.set(helper, sessions);
  if (sessions.has(sessionId)) return undefined;
  sessions.add(sessionId);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let state: 'open' | 'handled' | 'ended' = 'open';

  async function prepare(triesLeft: number): Promise<void> {
    try {
      const before = await prepareLink(helper, sessionId);
      if (state === 'ended') return;
      const outcome = before && (await enableAndStart(helper, before));
      if (state !== 'open' || !outcome) return;
      if (outcome.startError !== undefined) throw outcome.startError;
      state = 'handled';
      await askExecAuth(app, { helper, task: task(), prepared: outcome.prepared });
    } catch (error) {
      if (state !== 'open') return;
      const isPending = parseHelperError(error).code === 'LOCAL_EXEC_PENDING';
      if (isPending && triesLeft > 1) {
        timer = setTimeout(() => void prepare(triesLeft - 1), RETRY_MS);
      } else {
        sessions.delete(sessionId);
      }
    }
  }

  void prepare(PREPARE_TRIES);
  return () => {
    clearTimeout(timer);
    if (state === 'open') sessions.delete(sessionId);
    state = 'ended';
  };
}
