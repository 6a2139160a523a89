/*
 * Connects a list's menu request, which knows a chat only by id, to SessionMenu. The chat is read
 * live from the store, and as soon as the store has none under that id, nothing is rendered.
 */
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { SessionMenu, type SessionMenuProps } from './SessionMenu.tsx';

export interface RowSessionMenuProps extends Pick<SessionMenuProps, 'anchor' | 'at'> {
  id: string;
  close: () => void;
}

/** The menu of a chat in a list. */
export function RowSessionMenu({ id, close, ...place }: RowSessionMenuProps) {
  const session = useStore(useAppServices().stores.sessions, selectSession(id));
  return session && <SessionMenu {...place} session={session} isInList onClose={close} />;
}
