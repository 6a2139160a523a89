import type { Session } from '@qd/contracts/session.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { createStore, withEntry } from '@qd/core/stores/store.ts';
import { useMemo } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';
import { NEW_CHAT_TITLE } from './sessionTitle.ts';
import { titleFromMessage } from './titleFromMessage.ts';

// The service finds a session's title some time after its start. Until then lists, headers and menus
// show the session's first message or the placeholder, all of them the same.

type TitledSession = Pick<Session, 'session_id' | 'title'>;

interface TitleMarks {
  /** The first message of each session, as last seen. */
  readonly firstMessages: Readonly<Record<string, string>>;
}

const marksOf = onePer((_stores: AppStores) => createStore<TitleMarks>({ firstMessages: {} }));

/** Gives a session its first message as a title for as long as the service has none. */
export function setSessionTitleOverride(stores: AppStores, sessionId: string, text: string): void {
  if (!text) return;
  marksOf(stores).setState(({ firstMessages }) => ({
    firstMessages: withEntry(firstMessages, sessionId, text),
  }));
}

export function clearSessionTitles(stores: AppStores): void {
  marksOf(stores).setState({ firstMessages: {} });
}

/** Tells the shown title of a session. Another function each time titles may have changed. */
export function useSessionTitle(): (session: TitledSession) => string {
  const marks = useStore(marksOf(useAppServices().stores));
  return useMemo(() => (session: TitledSession) => shownTitle(marks, session), [marks]);
}

/** The shown title of one session. Draws again only when that has changed. */
export function useShownTitle(session: TitledSession): string {
  return useStore(marksOf(useAppServices().stores), (marks) => shownTitle(marks, session));
}

function shownTitle(
  { firstMessages }: TitleMarks,
  { session_id: id, title }: TitledSession,
): string {
  return title?.trim() || titleFromMessage(firstMessages[id]) || NEW_CHAT_TITLE;
}
