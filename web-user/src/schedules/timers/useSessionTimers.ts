import { useEffect, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { createSessionTimers, type TimerActions, type TimerList } from './sessionTimers.ts';

export interface SessionTimers extends TimerActions {
  sessionId: string;
  list: TimerList & { reload: () => Promise<void> };
}

/** The timers of a chat, for as long as a view shows them. */
export function useSessionTimers(sessionId: string): SessionTimers {
  const app = useAppServices();
  const { list, reload, actions, open } = useMemo(
    () => createSessionTimers(app, sessionId),
    [app, sessionId],
  );
  const state = useStore(list);
  useEffect(open, [open]);
  return useMemo(
    () => ({ sessionId, list: { ...state, reload }, ...actions }),
    [sessionId, state, reload, actions],
  );
}
