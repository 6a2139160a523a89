import type { Session } from '@qd/contracts/session.ts';

/** What a session without a title is called, whatever the language of the interface. */
export const NEW_CHAT_TITLE = '新对话';

/** The service is still looking for a title. */
export function isTitlePending({
  title,
  title_pending,
}: Pick<Session, 'title' | 'title_pending'>): boolean {
  return title_pending === true && !title?.trim();
}
