import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent } from '@qd/core/domain/events/sessionEvent.ts';
import type { StreamEvent } from '@qd/core/domain/events/streamEvent.ts';
import { isSteeredStop, isTurnEndStatus } from '@qd/core/domain/events/turnEnd.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { syncSession, type SessionSyncHandlers } from '@qd/core/realtime/session-sync.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import { insertEvents } from '@qd/core/stores/events.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { SESSION_CACHE_MAX_EVENTS } from '#app/createAppServices.ts';
import { appDataReady } from '#app/dataOwner.ts';
import { syncedSessions } from '#app/sessionMemory.ts';
import { onReconnect } from '#app/services/onReconnect.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { isListedSession } from '#app/sessions/sessionState.ts';
import type { ConversationParts } from './board.ts';
import { dropReplaced } from './history.ts';

/** How long history may arrive before what there is of it shows. */
const BACKFILL_HOLD_MS = 5000;
/** How long local data may take to be ready. Later, the service has answered by itself. */
const CACHE_WAIT_MS = 1500;

export interface EventFeedOptions extends ConversationParts {
  reloadSession: () => Promise<void>;
  noteTurnEnd: (event: PersistedEvent, isLive: boolean) => void;
}

/**
 * Brings the session's events onto the board: first from memory or the local cache, then history from
 * the service, then what happens live. Returns the end.
 */
export function feedEvents(options: EventFeedOptions): () => void {
  const { app, sessionId, scheduler, board, reloadSession, noteTurnEnd } = options;
  const { stores, realtime, outbox, sessionCache } = app;
  const synced = syncedSessions(stores);
  const stops = [onReconnect(realtime, () => void (hasNews = false))];
  const stop = joinUndos(stops);
  let isStopped = false;
  /** Turns have ended in the history that is arriving. */
  let hasMissedTurnEnd = false;
  /** The last attempt to get the history has failed. */
  let isIncomplete = false;
  /** Something has come over the subscription, which the service takes anew with each connection. */
  let hasNews = false;

  // History shows all at once and not page by page.
  let held: PersistedEvent[] = [];
  let holdTimer: TimerHandle | undefined;

  const handlers: SessionSyncHandlers = {
    onPersisted(_sessionId, events, { backfill, liveSeqs }) {
      held.push(...events);
      if (backfill) holdTimer ??= scheduler.setTimeout(release, BACKFILL_HOLD_MS);
      else release();
      if (!backfill && !hasNews) {
        // It may be from just before the service took the subscription, which brings such events along,
        // but not what they changed in the record and in the queue.
        hasNews = true;
        countCatchUp();
        void reloadSession();
      }
      for (const event of events.filter(isTurnEnd)) {
        takeTurnEnd(event, liveSeqs.includes(event.seq));
      }
    },
    onEphemeral: (_sessionId, events) =>
      board.dispatch(events.map((ev) => ({ type: 'ephemeral', ev: ev as StreamEvent }))),
    onPrepended(_sessionId, msgs) {
      release();
      board.dispatch([{ type: 'prepend', msgs }]);
    },
    onLive: countCatchUp,
    onBackfillDone({ delivered }) {
      release();
      isIncomplete = false;
      synced.add(sessionId);
      board.set({ historyReady: true });
      board.recover('history');
      if (hasMissedTurnEnd) countTurnEnd();
      hasMissedTurnEnd = false;
      // What has changed before, the lists tell of each chat that they hold.
      const { session } = board.getState();
      if (delivered > 0 || (session && !isListedSession(session))) void reloadSession();
      // The next backfill tries again.
      dropReplaced(options).catch(() => undefined);
    },
    onError(error) {
      release();
      isIncomplete = true;
      async function retry(): Promise<void> {
        await realtime.resync(sessionId);
        if (isIncomplete) throw error;
      }
      board.set({ historyReady: true });
      board.fail('history', { text: uiErrorText(error), error, retry });
    },
  };

  function release(): void {
    scheduler.clearTimeout(holdTimer);
    holdTimer = undefined;
    show(held);
    held = [];
  }

  function show(events: readonly PersistedEvent[]): void {
    board.dispatch(events.map((msg) => ({ type: 'persistent', msg })));
  }

  function takeTurnEnd(event: PersistedEvent, isLive: boolean): void {
    noteTurnEnd(event, isLive);
    if (isLive) {
      countTurnEnd();
      void reloadSession();
    } else {
      hasMissedTurnEnd = true;
    }
  }

  function countCatchUp(): void {
    board.set({ catchUps: board.getState().catchUps + 1 });
  }

  function countTurnEnd(): void {
    board.set({ turnEnds: board.getState().turnEnds + 1 });
  }

  /** Takes the session's beginning from the cache. Returns the seq from which the service goes on. */
  async function readCache(): Promise<number> {
    const logOf = () => lookUp(stores.events.getState().bySession, sessionId);
    const isNeeded = () => !isStopped && logOf() === undefined;
    const isReady = await isSettledWithin(appDataReady(app), CACHE_WAIT_MS);
    const events = isReady && isNeeded() ? await sessionCache.load(sessionId) : [];
    // A full cache may have dropped the first events, and nobody would ask the service for those.
    const isWhole = events[0]?.seq === 1 && events.length < SESSION_CACHE_MAX_EVENTS;
    if (!isWhole || !isNeeded()) return 0;
    show(insertEvents(stores.events, sessionId, events));
    return logOf()?.maxSeq ?? 0;
  }

  async function isSettledWithin(work: Promise<void>, timeoutMs: number): Promise<boolean> {
    return withTimeout(scheduler, work, timeoutMs, () => new Error('Too late')).then(
      () => true,
      () => false,
    );
  }

  function follow(sinceSeq: number): void {
    if (isStopped) return;
    const deps = { client: realtime, stores, scheduler, outbox, serviceNow };
    stops.push(
      sessionCache.watch(stores.events, sessionId),
      syncSession({ ...deps, holdBackfillRowsMs: BACKFILL_HOLD_MS }, sessionId, sinceSeq, handlers),
    );
  }

  if (synced.has(sessionId)) follow(board.getState().conv.maxSeq);
  else void readCache().then(follow);

  return () => {
    isStopped = true;
    // The end of the sync writes what is due into the stores, and the cache then saves it.
    stop();
    scheduler.clearTimeout(holdTimer);
  };
}

/** The user's new message ends a turn too, but the work goes on. */
function isTurnEnd(event: PersistedEvent): boolean {
  const { type, payload } = event as SessionEvent;
  return (
    type === 'status' &&
    payload !== undefined &&
    isTurnEndStatus(payload.status) &&
    !isSteeredStop(payload)
  );
}
