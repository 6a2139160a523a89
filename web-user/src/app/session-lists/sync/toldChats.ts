import type { Session } from '@qd/contracts/session.ts';
import type { SessionsStore } from '@qd/core/stores/sessions.ts';
import { isListedSession } from '../../sessions/sessionState.ts';
import { newestChange, type ChatLists } from './sidebarLoads.ts';

/**
 * Takes what the service tells when asked into the app's sessions, and knows how much that is. News that
 * come by themselves don't tell of the changes before them.
 */
export function createToldChats(sessions: SessionsStore, remove: (sessionId: string) => void) {
  /** The newest change told. What was changed later may be unknown. */
  let knownUntil = '';
  /** Those told since the last time that all lists came. */
  const told = new Set<string>();
  /** Unless the last lists came, a chat of which news came may be the only one that is known. */
  let hasLists = false;

  function take(records: readonly Session[]): void {
    for (const { session_id, state } of records) {
      told.add(session_id);
      if (state === 'deleted') remove(session_id);
    }
    sessions.upsertSessions(records);
  }

  function noteUntil(until: string): void {
    if (until > knownUntil) knownUntil = until;
  }

  /**
   * What is known by other means may be old, or gone: the service is asked. Its lists leave out what was
   * deleted, and late news of such a chat would bring it back if those of its end got lost.
   */
  function doubtUntold(): void {
    if (!hasLists) return;
    for (const [id, session] of sessions.getState().byId) {
      if (isListedSession(session) && !told.has(id)) sessions.doubt(id);
    }
  }

  return {
    take,
    doubtUntold,
    /** From when on changes are to be asked for. Undefined: all lists are. */
    until: () => (hasLists && knownUntil) || undefined,
    hasLists: () => hasLists,

    takeLists({ chats, until, missing }: ChatLists): void {
      hasLists = true;
      if (missing !== undefined) return take(chats);
      noteUntil(until);
      told.clear();
      take(chats);
      doubtUntold();
    },
    takeChanges(records: readonly Session[]): void {
      noteUntil(newestChange(records));
      take(records);
    },
    loseLists: () => void (hasLists = false),
    noteTold: (id: string) => void told.add(id),
  };
}
