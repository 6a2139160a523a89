import type { Session } from '@qd/contracts/session.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSessionTitle } from '#app/sessions/index.ts';
import { useListedSession, useShellActions } from '#app/shell/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';

/** The chat whose agent began this one. */
export function spawnedParentId({
  spawned,
  parent_session_id,
}: Pick<Session, 'spawned' | 'parent_session_id'>): string | undefined {
  return spawned ? parent_session_id || undefined : undefined;
}

/** The shown title of another session. Undefined while it loads, null when the session is gone. */
export function useParentSessionTitle(parentId: string | undefined): string | null | undefined {
  const titleOf = useSessionTitle();
  const parent = useParentSession(parentId);
  return parent && titleOf(parent);
}

function useParentSession(parentId: string | undefined): Session | null | undefined {
  const { api } = useAppServices();
  const listed = useListedSession(useShellActions().sessions, parentId);
  const isAsked = parentId !== undefined && !listed;
  const { data, error } = useAsyncData(
    async () =>
      isAsked ? api.call<Session>('session.GetSession', { session_id: parentId }) : undefined,
    [api, parentId, isAsked],
  );

  const parent = listed ?? (data?.session_id === parentId ? data : undefined);
  if (parent) return parent.state === 'deleted' ? null : parent;
  return isAsked && error ? null : undefined;
}
