import type { Session } from '@qd/contracts/session.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useAsyncData } from '../useAsyncData.ts';
import { useShellActions } from './shellContext.tsx';
import { useListedSession } from './useShellSessions.ts';

export interface AnySession {
  /** Absent while it loads, and when it couldn't be loaded. */
  session: Session | undefined;
  /** Why a session that isn't listed couldn't be loaded. */
  error: unknown;
  reload: () => Promise<void>;
}

/** A session that may be too old for the lists. The service is asked for it then. */
export function useAnySession(sessionId: string | undefined): AnySession {
  const { call } = useAppServices().api;
  const listed = useListedSession(useShellActions().sessions, sessionId);
  const askedId = listed ? undefined : sessionId;
  const { data, error, reload } = useAsyncData(
    async () => (askedId ? call('session.GetSession', { session_id: askedId }) : undefined),
    [call, askedId],
  );
  return {
    session: listed ?? data,
    error,
    reload,
  };
}
