/*
 * Keeps the latest failure of each session in memory, fed by the helper's events. An event is
 * parsed first; then a failure replaces the session's entry and a resumption removes it.
 * Subscribers get no data, only word that something changed, and read the entry again through
 * `get`.
 */
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';

/** What didn't reach the agent of a chat on this computer. */
export interface RunNotice {
  /** An error code, or `another_local_run`. */
  reason: string;
  what: 'message' | 'approval';
}

type RunEvent =
  | { kind: 'resumed'; sessionId: string }
  | ({ kind: 'delivery_failed'; sessionId: string } & RunNotice);

/** The latest failure of each chat, until it runs again. */
export interface RunNotices {
  get: (sessionId: string) => RunNotice | undefined;
  subscribe: (listener: () => void) => () => void;
  /** Without a session, forgets all. */
  clear: (sessionId?: string) => void;
  stop: () => void;
}

export function createRunNotices(helper: Pick<HelperPort, 'onEvent'>): RunNotices {
  const notices = new Map<string, RunNotice>();
  const changes = createListeners<void>();

  function clear(sessionId?: string): void {
    // Has to be read before the deletion, which leaves no trace of whether there was anything to
    // forget.
    const hadSome = sessionId === undefined ? notices.size > 0 : notices.has(sessionId);
    if (sessionId === undefined) notices.clear();
    else notices.delete(sessionId);
    if (hadSome) changes.emit();
  }

  function receive({ type, data }: HelperEvent): void {
    const event = type === 'local_run.event' ? parseRunEvent(data) : undefined;
    if (!event) return;
    if (event.kind === 'resumed') return clear(event.sessionId);
    const { sessionId, reason, what } = event;
    const known = notices.get(sessionId);
    // Keeping the old object for a repeated failure lets `get` return the same reference, so
    // `useSyncExternalStore` sees no change.
    if (known?.reason === reason && known.what === what) return;
    notices.set(sessionId, { reason, what });
    changes.emit();
  }

  // Listening starts here, when the store is made, and lasts until `stop` is called.
  return {
    get: (sessionId) => notices.get(sessionId),
    subscribe: changes.add,
    clear,
    stop: helper.onEvent(receive),
  };
}

/**
 * Checks each field before use. Without a session id or a known kind the event is dropped, but a
 * failure with an odd reason or `what` is kept with `UNKNOWN` or `message`, so that the user still
 * hears of it.
 */
function parseRunEvent(data: unknown): RunEvent | undefined {
  const { sessionId, kind, reason, what } = isRecord(data) ? data : {};
  if (typeof sessionId !== 'string' || sessionId === '') return undefined;
  if (kind === 'resumed') return { kind, sessionId };
  if (kind !== 'delivery_failed') return undefined;
  return {
    kind,
    sessionId,
    reason: typeof reason === 'string' && reason !== '' ? reason : 'UNKNOWN',
    what: what === 'approval' ? 'approval' : 'message',
  };
}
