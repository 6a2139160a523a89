import type { Session } from '@qd/contracts/session.ts';
import { isStaleSessionRecord, withSessionState } from '@qd/core/realtime/sync/sessionRecord.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import { isQuiet } from '#app/sessions/sessionState.ts';
import type { ConversationParts } from './board.ts';
import { conversationTexts } from './conversationTexts.ts';
import { coalesceRuns, withLoadRetry } from './retry.ts';

/** Keeps the record of the open session fresh. */
export interface SessionRecord {
  /** Loads the record again while it is open. Never rejects: a failure shows on the board. */
  reload: () => Promise<void>;
  /** Asks the service once, without the patience of a reload. */
  fetch: () => Promise<Session>;
  /** Takes over a record from the service, unless a newer one is known. */
  adopt: (record: Session) => void;
  /** Loads the record and follows its changes. Returns the end. */
  open: () => () => void;
}

export function createSessionRecord(parts: ConversationParts): SessionRecord {
  const { app, sessionId, board, scheduler } = parts;
  const { api, realtime, stores } = app;
  let isOpen = false;
  let isLoaded = false;

  const request = (options?: { retry: false }) =>
    api.call<Session>('session.GetSession', { session_id: sessionId }, options);
  const fetch = () => request({ retry: false });

  function adopt(record: Session): void {
    // After a sign-out, the stores belong to the next user.
    if (!isOpen) return;
    const held = stores.sessions.getState().byId.get(sessionId);
    const isStale = isStaleSessionRecord(held, record);
    if (!isStale) stores.sessions.upsertSessions([record]);
    board.set({ session: isStale ? held : record });
  }

  const reload = coalesceRuns(async () => {
    if (!isOpen) return;
    try {
      const record = await withLoadRetry(scheduler, () => isOpen, fetch);
      adopt(record);
      isLoaded = true;
      board.set({ loadError: undefined });
    } catch (error) {
      if (!isOpen) return;
      if (isLoaded) board.set({ banner: refreshBanner(error) });
      else board.set({ loadError: error });
    }
  });

  const refreshBanner = (error: unknown) => ({
    source: 'session' as const,
    text: translate(conversationTexts.refreshFailed, { err: uiErrorText(error) }),
    error,
    retry: async () => adopt(await request()),
  });

  function follow({ type, payload }: { type: string; payload: unknown }): void {
    const session = withSessionState(board.getState().session, sessionId, type, payload);
    board.set({ session });
    // The end of the turn may have arrived before the user's wish to stop it.
    if (session && isQuiet(session)) board.set({ stopping: false });
  }

  return {
    reload,
    fetch,
    adopt,
    open() {
      isOpen = true;
      void reload();
      const unfollow = realtime.onAnySessionState((event) => {
        if (event.session_id === sessionId) follow(event);
      });
      return () => {
        isOpen = false;
        unfollow();
      };
    },
  };
}
