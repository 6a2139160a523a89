import type { Session } from '@qd/contracts/session.ts';
import { useCallback } from 'react';
import { useT } from '#kit/text/useT.ts';
import { NEW_CHAT_TITLE, useSessionTitle } from '../sessions/index.ts';
import { sidebarTexts } from './sidebarTexts.ts';

/** Tells a chat's title as the user reads it: until there is one, a word in their language. */
export function useChatTitle(): (session: Session) => string {
  const titleOf = useSessionTitle();
  const t = useT();
  return useCallback(
    (session: Session) => {
      const title = titleOf(session);
      return title === NEW_CHAT_TITLE ? t(sidebarTexts.untitled) : title;
    },
    [titleOf, t],
  );
}
