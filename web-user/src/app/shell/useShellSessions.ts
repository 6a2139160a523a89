import type { Session } from '@qd/contracts/session.ts';
import { useStore } from '../useStore.ts';
import type { ShellSessions, ShellSessionsReader, ShellSessionsState } from './sessionLists.ts';
import { useShellActions } from './shellContext.tsx';

/** The recent sessions. Whoever calls it draws again at every change of any of them. */
export function useShellSessions(): ShellSessions {
  return useStore(useShellActions().sessions, ({ lists }) => lists);
}

/** One of the recent sessions, followed alone. */
export function useListedSession(
  sessions: ShellSessionsReader,
  sessionId: string | null | undefined,
): Session | undefined {
  return (
    useStore(sessions, (state) => sessionId && findListedSession(state, sessionId)) || undefined
  );
}

export function findListedSession(
  { lists }: ShellSessionsState,
  sessionId: string,
): Session | undefined {
  for (const list of Object.values(lists)) {
    const session = list.find(({ session_id }) => session_id === sessionId);
    if (session) return session;
  }
  return undefined;
}
