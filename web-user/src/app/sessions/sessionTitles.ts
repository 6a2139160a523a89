import type { Session } from '@qd/contracts/session.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { createStore, withEntry } from '@qd/core/stores/store.ts';
import { useMemo } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';
import { isTitlePending, NEW_CHAT_TITLE } from './sessionTitle.ts';
import { titleFromMessage } from './titleFromMessage.ts';

// The service finds a session's title some time after its start. Until then lists, headers and menus
// show the placeholder or the session's first message, all of them the same.

type TitledSession = Pick<Session, 'session_id' | 'title' | 'title_pending'>;

interface TitleMarks {
  /** The first message of each session, as last seen. */
  readonly firstMessages: Readonly<Record<string, string>>;
  /**
   * The sessions that this window has created and whose title is still to come, with whether the
   * service has been seen looking for it. Their first message must not flash up as a title.
   */
  readonly awaited: Map<string, boolean>;
}

const marksOf = onePer((_stores: AppStores) =>
  createStore<TitleMarks>({ firstMessages: {}, awaited: new Map() }),
);

/** Gives a session its first message as a title for as long as the service has none. */
export function setSessionTitleOverride(stores: AppStores, sessionId: string, text: string): void {
  if (!text) return;
  marksOf(stores).setState(({ firstMessages }) => ({
    firstMessages: withEntry(firstMessages, sessionId, text),
  }));
}

/** Shows a new session under the placeholder until the service has found its title. */
export function markSessionTitlePending(stores: AppStores, sessionId: string): void {
  marksOf(stores).setState(({ awaited }) =>
    awaited.has(sessionId) ? {} : { awaited: new Map(awaited).set(sessionId, false) },
  );
}

export function clearSessionTitles(stores: AppStores): void {
  marksOf(stores).setState({ firstMessages: {}, awaited: new Map() });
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

function shownTitle({ firstMessages, awaited }: TitleMarks, session: TitledSession): string {
  const isAwaited = isStillAwaited(awaited, session);
  const title = session.title?.trim();
  if (title) return title;
  if (isAwaited || isTitlePending(session)) return NEW_CHAT_TITLE;
  return titleFromMessage(firstMessages[session.session_id]) || NEW_CHAT_TITLE;
}

/** Notes what the record tells of the search. Nobody needs to hear of it: only this record shows it. */
function isStillAwaited(
  awaited: TitleMarks['awaited'],
  { session_id: id, title_pending: isSearching }: TitledSession,
): boolean {
  const wasSearching = awaited.get(id);
  if (wasSearching === undefined) return false;
  if (isSearching) awaited.set(id, true);
  else if (wasSearching) awaited.delete(id);
  return isSearching === true || !wasSearching;
}
