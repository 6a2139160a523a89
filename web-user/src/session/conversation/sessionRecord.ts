import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { FrameBatcher } from '@qd/core/realtime/batcher.ts';
import { isStaleSessionRecord, withSessionState } from '@qd/core/realtime/sync/sessionRecord.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { onReconnect } from '#app/services/onReconnect.ts';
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
  // In the frame that also shows what the agent has done, so that the page is drawn once for both.
  const changes = new FrameBatcher<SocketEvent>(scheduler, follow);

  const request = (options?: { retry: false }) =>
    api.call('session.GetSession', { session_id: sessionId }, options);
  const fetch = () => request({ retry: false });

  function adopt(record: Session): void {
    // After a sign-out, the stores belong to the next user.
    if (!isOpen) return;
    // What was told before must not be taken in after it.
    changes.flushNow();
    const held = stores.sessions.getState().byId.get(sessionId);
    const isStale = isStaleSessionRecord(held, record);
    if (!isStale) stores.sessions.upsertSessions([record]);
    const next = isStale ? held : record;
    // Mostly its changes have told all of it. The whole page is drawn for another record.
    if (!deepEqual(next, board.getState().session)) board.set({ session: next });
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

  function follow(events: readonly SocketEvent[]): void {
    if (!isOpen) return;
    const session = events.reduce(
      (held, { type, payload }) => withSessionState(held, sessionId, type, payload),
      board.getState().session,
    );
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
      const stop = joinUndos([
        realtime.onAnySessionState((event) => {
          if (event.session_id === sessionId) changes.push(event);
        }),
        onReconnect(realtime, () => void reload()),
      ]);
      return () => {
        isOpen = false;
        stop();
      };
    },
  };
}
