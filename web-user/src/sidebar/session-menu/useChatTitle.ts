import type { Session } from '@qd/contracts/session.ts';
import { sidebarTexts } from '#app/session-lists/index.ts';
import { NEW_CHAT_TITLE, useSessionTitle } from '#app/sessions/index.ts';
import { translate } from '#kit/text/language.ts';

/** Tells a chat's title for sentences about it, where the placeholder is a word like others. */
export function useChatTitle(): (session: Session) => string {
  const titleOf = useSessionTitle();
  return (session) => {
    const title = titleOf(session);
    return title === NEW_CHAT_TITLE ? translate(sidebarTexts.untitled) : title;
  };
}
