import { useSessionTitle } from '#app/sessions/index.ts';
import { useAnySession } from '#app/shell/index.ts';

/** The shown title of another session. Undefined while it loads, null when the session is gone. */
export function useParentSessionTitle(parentId: string | undefined): string | null | undefined {
  const titleOf = useSessionTitle();
  const { session: parent, error } = useAnySession(parentId);
  if (parent) return parent.state === 'deleted' ? null : titleOf(parent);
  return error === undefined ? undefined : null;
}
