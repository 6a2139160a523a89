import type { Session } from '@qd/contracts/session.ts';
import { useEffect } from 'react';
import { useParentSessionTitle } from '../header/index.ts';

export interface ForkParentTitleProps {
  session: Session | undefined;
  onTitle: (title: string | undefined) => void;
}

/**
 * Tells the title of the chat that the user forked this one from. It stands apart from the page, which
 * needn't be drawn whenever a list of chats changes.
 */
export function ForkParentTitle({ session, onTitle }: ForkParentTitleProps) {
  const isFork = session?.fork_point_seq !== undefined && !session.spawned;
  const title = useParentSessionTitle(isFork ? session.parent_session_id : undefined) ?? undefined;
  useEffect(() => onTitle(title), [title, onTitle]);
  return null;
}
