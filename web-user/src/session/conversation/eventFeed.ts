import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent } from '@qd/core/domain/sessionEvent.ts';
import type { StreamEvent } from '@qd/core/domain/streamEvent.ts';
import { isSteeredStop, isTurnEndStatus } from '@qd/core/domain/turnEnd.ts';
import { syncSession } from '@qd/core/realtime/session-sync.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { insertEvents } from '@qd/core/stores/events.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { AppServices } from '../../app/appServices.ts';
import { SESSION_CACHE_MAX_EVENTS } from '../../app/createAppServices.ts';
import { appDataReady } from '../../app/dataOwner.ts';
import { syncedSessions } from '../../app/sessionMemory.ts';
import { uiErrorText } from '../../services/errorText.ts';
import type { ConversationBoard } from './board.ts';

/** How long history may arrive before what there is of it shows. */
const BACKFILL_HOLD_MS = 5000;
/** How long local data may take to be ready. Later, the service has answered by itself. */
const CACHE_WAIT_MS = 1500;

export interface EventFeedOptions {
  app: AppServices;
  sessionId: string;
  scheduler: Scheduler;
  board: Pick<ConversationBoard, 'getState' | 'set' | 'dispatch'>;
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
  const stops: (() => void)[] = [];
  let isStopped = false;
  /** Turns have ended in the history that is arriving. */
  let hasMissedTurnEnd = false;

  // History shows all at once and not page by page.
  let held: PersistedEvent[] = [];
  let holdTimer: TimerHandle | undefined;

  function hold(events: readonly PersistedEvent[]): void {
    held.push(...events);
    holdTimer ??= scheduler.setTimeout(release, BACKFILL_HOLD_MS);
  }

  function release(): void {
    scheduler.clearTimeout(holdTimer);
    holdTimer = undefined;
    show(held);
    held = [];
  }

  const show = (events: readonly PersistedEvent[]) =>
    board.dispatch(events.map((msg) => ({ type: 'persistent', msg })));

  /** Returns the seq to go on from. */
  async function readCache(): Promise<number> {
    const isEmpty = () => !stores.events.getState().bySession[sessionId];
    try {
      await withTimeout(scheduler, appDataReady(app), CACHE_WAIT_MS, () => new Error('Not ready'));
    } catch {
      return 0;
    }
    const events = isStopped || !isEmpty() ? [] : await sessionCache.load(sessionId);
    // A full cache may have lost the beginning, and without that the service can't tell what is missing.
    const isWhole = events[0]?.seq === 1 && events.length < SESSION_CACHE_MAX_EVENTS;
    if (isStopped || !isWhole || !isEmpty()) return 0;
    show(insertEvents(stores.events, sessionId, events));
    return lastSeq();
  }

  const lastSeq = () => stores.events.getState().bySession[sessionId]?.maxSeq ?? 0;

  function follow(sinceSeq: number): void {
    stops.push(
      sessionCache.watch(stores.events, sessionId),
      syncSession(
        {
          client: realtime,
          stores,
          scheduler,
          outbox,
          holdBackfillRowsMs: BACKFILL_HOLD_MS,
        },
        sessionId,
        sinceSeq,
        {
          onPersisted(_sessionId, events, { backfill, liveSeqs }) {
            if (isStopped) return;
            if (backfill) {
              hold(events);
            } else {
              release();
              show(events);
            }
            for (const event of events) {
              if (isTurnEnd(event)) takeTurnEnd(event, liveSeqs.includes(event.seq));
            }
          },
          onEphemeral(_sessionId, events) {
            if (isStopped) return;
            board.dispatch(events.map((ev) => ({ type: 'ephemeral', ev: ev as StreamEvent })));
          },
          onPrepended(_sessionId, msgs) {
            if (isStopped) return;
            release();
            board.dispatch([{ type: 'prepend', msgs }]);
          },
          onBackfillDone({ delivered }) {
            if (isStopped) return;
            release();
            synced.add(sessionId);
            board.set({ historyReady: true });
            if (hasMissedTurnEnd) countTurnEnd();
            hasMissedTurnEnd = false;
            if (delivered > 0) void reloadSession();
          },
          onError(error) {
            if (isStopped) return;
            release();
            const banner = { source: 'history' as const, text: uiErrorText(error), error };
            board.set({ historyReady: true, banner });
          },
        },
      ),
    );
  }

  function takeTurnEnd(event: PersistedEvent, isLive: boolean): void {
    noteTurnEnd(event, isLive);
    if (!isLive) {
      hasMissedTurnEnd = true;
      return;
    }
    countTurnEnd();
    void reloadSession();
  }

  const countTurnEnd = () => board.set({ turnEnds: board.getState().turnEnds + 1 });

  if (synced.has(sessionId)) follow(lastSeq());
  else {
    void readCache().then((sinceSeq) => {
      if (!isStopped) follow(sinceSeq);
    });
  }

  return () => {
    isStopped = true;
    // The end of the sync writes what is due into the stores, and the cache then saves it.
    for (const stop of stops.toReversed()) stop();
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
