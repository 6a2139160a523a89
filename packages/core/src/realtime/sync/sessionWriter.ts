import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { lookUp } from '../../lookUp.ts';
import type { Scheduler } from '../../runtime.ts';
import { ingestApprovals } from '../../stores/approvals.ts';
import { insertEvents, setEventWindow, sortedEvents } from '../../stores/events.ts';
import type { AppStores } from '../../stores/index.ts';
import { applyStreamingEvents, createStreamingTracker } from '../../stores/streaming.ts';
import { createDerivedViews } from './derivedViews.ts';
import type { Outbox } from '../outbox.ts';
import { replayStreaming } from './replayStreaming.ts';
import { sortOut, type SyncItem } from './syncBatch.ts';

export interface SessionWriterOptions {
  sessionId: string;
  stores: AppStores;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  /** Learns which of its messages are stored by now. */
  outbox?: Pick<Outbox, 'confirmEcho'>;
  /** The last event copied from the forked session. By default what the session's record says. */
  forkLastSeq?: number;
  /** False keeps rows and subagents out of the stores. */
  deriveRows?: boolean;
  /** How long rows stay as they are at first while history arrives. */
  holdBackfillRowsMs?: number;
  /** Epoch milliseconds. */
  serviceNow: () => number;
}

/** Called after the stores are written. One that fails keeps no other from being called. */
export interface SessionWriterHandlers {
  /** `backfill`: none of the events came live. */
  onPersisted?: (
    sessionId: string,
    events: readonly PersistedEvent[],
    meta: { backfill: boolean; liveSeqs: readonly number[] },
  ) => void;
  onEphemeral?: (sessionId: string, events: readonly SocketEvent[]) => void;
  /** Older history was loaded. */
  onPrepended?: (sessionId: string, events: readonly PersistedEvent[]) => void;
  onError?: (error: Error) => void;
}

export interface SessionWriter {
  /** Derives what the log holds already. */
  start: () => void;
  write: (items: readonly SyncItem[]) => void;
  /** Derives the rows anew if the session turns out to be forked elsewhere. */
  checkFork: () => void;
  /** Shows the rows that were held back. */
  releaseRows: () => void;
  /** Whether the next `write`, even of nothing, has something to mend. */
  needsRepair: () => boolean;
  /** Something failed in a way that may have left the stores behind the log. */
  noteFailure: (error: unknown) => void;
  report: (error: unknown) => void;
  /** Runs a step that nothing else depends on. */
  attempt: (step: () => void) => void;
}

/** `broken`: a step failed, and the stores no longer say what the log says. */
type Health = 'sound' | 'broken' | 'repairFailed';

/**
 * Writes one session's deliveries into the stores: into the log first, then into all that is derived
 * from it. When a derived part fails, the next write rebuilds everything from the log.
 */
export function createSessionWriter(
  options: SessionWriterOptions,
  handlers: SessionWriterHandlers,
): SessionWriter {
  const { sessionId, stores, scheduler, outbox, deriveRows = true, serviceNow } = options;
  const readLog = () => sortedEvents(lookUp(stores.events.getState().bySession, sessionId));
  const readForkSeq = () =>
    options.forkLastSeq ?? stores.sessions.getState().byId.get(sessionId)?.fork_last_seq;

  let health: Health = 'sound';
  let tracker = createStreamingTracker();
  const views = deriveRows
    ? createDerivedViews({ stores, sessionId, scheduler, readLog, readForkSeq, onError: report })
    : undefined;

  function start(): void {
    const log = readLog();
    guard(() => applyStreamingEvents(stores.streaming, sessionId, tracker, log, [], 0));
    guard(() => views?.rebuild());
    views?.hold(options.holdBackfillRowsMs ?? 0);
    if (log.length === 0) return;
    attempt(() => outbox?.confirmEcho(sessionId, log));
    guard(() => ingestApprovals(stores.approvals, sessionId, log));
  }

  function write(items: readonly SyncItem[]): void {
    const { window, older, persisted, liveSeqs, ephemeral } = sortOut(items);
    if (window) guard(() => setEventWindow(stores.events, sessionId, window));
    const prepended = insert(older);
    const added = insert(persisted);
    const hasOlder = prepended.length > 0;

    const isRepaired = health !== 'sound' && repair();
    if (!isRepaired && (hasOlder || added.length > 0)) {
      const events = hasOlder ? readLog() : added;
      guard(() => ingestApprovals(stores.approvals, sessionId, events, liveSeqs));
    }
    if (!isRepaired) guard(() => views?.update(added, hasOlder));
    if (liveSeqs.size > 0) views?.release();
    // Older history may hold a message that a reload took for unsent.
    const arrived = [...prepended, ...added];
    if (arrived.length > 0) attempt(() => outbox?.confirmEcho(sessionId, arrived));
    if (added.length > 0 || ephemeral.length > 0) {
      const stored = isRepaired ? [] : added;
      guard(() =>
        applyStreamingEvents(stores.streaming, sessionId, tracker, stored, ephemeral, serviceNow()),
      );
    }

    if (added.length > 0) {
      const seqs = added.map(({ seq }) => seq).filter((seq) => liveSeqs.has(seq));
      const meta = { backfill: seqs.length === 0, liveSeqs: seqs };
      attempt(() => handlers.onPersisted?.(sessionId, added, meta));
    }
    if (ephemeral.length > 0) attempt(() => handlers.onEphemeral?.(sessionId, ephemeral));
    if (hasOlder) attempt(() => handlers.onPrepended?.(sessionId, prepended));
  }

  /** Returns the events that are new. */
  function insert(events: readonly PersistedEvent[]): readonly PersistedEvent[] {
    // When a listener of the store fails, the log has the events all the same.
    let added = events;
    guard(() => {
      added = insertEvents(stores.events, sessionId, events);
    });
    return added;
  }

  function repair(): boolean {
    try {
      const log = readLog();
      ingestApprovals(stores.approvals, sessionId, log);
      tracker = replayStreaming(stores.streaming, sessionId, log, serviceNow());
      views?.rebuild();
      health = 'sound';
      return true;
    } catch (error) {
      health = 'repairFailed';
      report(error);
      return false;
    }
  }

  /** For a step whose failure leaves the stores behind the log. */
  function guard(step: () => void): void {
    try {
      step();
    } catch (error) {
      noteFailure(error);
    }
  }

  function attempt(step: () => void): void {
    try {
      step();
    } catch (error) {
      report(error);
    }
  }

  function noteFailure(error: unknown): void {
    if (health === 'sound') health = 'broken';
    report(error);
  }

  function report(error: unknown): void {
    try {
      handlers.onError?.(error instanceof Error ? error : new Error(String(error)));
    } catch {
      // Nobody is left to tell, and the session goes on.
    }
  }

  return {
    start,
    write,
    checkFork: () => guard(() => views?.update([], false)),
    releaseRows: () => views?.release(),
    needsRepair: () => health === 'broken',
    noteFailure,
    report,
    attempt,
  };
}
