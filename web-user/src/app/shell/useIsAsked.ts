import { useLocation } from 'react-router';
import { needsUser } from '../sessions/index.ts';
import { useStore } from '../useStore.ts';
import { useShellActions } from './shellContext.tsx';

/** Whether a chat that isn't open waits for the user. */
export function useIsAsked(): boolean {
  const { sessions } = useShellActions();
  const { pathname } = useLocation();
  return useStore(sessions, ({ lists }) =>
    Object.values(lists)
      .flat()
      .some((session) => needsUser(session) && !pathname.endsWith(session.session_id)),
  );
}
