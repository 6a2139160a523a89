import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent, StatusPayload } from '../../domain/events/sessionEvent.ts';
import { isTurnEndStatus } from '../../domain/events/turnEnd.ts';
import type { Store } from '../../stores/store.ts';
import {
  applyStreamingEvents,
  createStreamingStore,
  createStreamingTracker,
  pruneStreaming,
  type StreamingStoreState,
  type StreamingTracker,
} from '../../stores/streaming.ts';

/**
 * Brings a session's streaming state in line with its log and returns a tracker that knows the whole
 * of it. What the turn under way has streamed so far stays, for it is nowhere else.
 */
export function replayStreaming(
  store: Store<StreamingStoreState>,
  sessionId: string,
  log: readonly PersistedEvent[],
  nowMs: number,
): StreamingTracker {
  const tracker = createStreamingTracker();
  applyStreamingEvents(createStreamingStore(), sessionId, tracker, log, [], nowMs);

  const { events, start } = currentTurn(log);
  applyStreamingEvents(store, sessionId, tracker, events, [], nowMs);
  if (start) pruneStreaming(store, sessionId, tracker, start.turn);
  return tracker;
}

/** The events since the last turn ended; with its end when no turn has started since. */
function currentTurn(log: readonly PersistedEvent[]): {
  events: readonly PersistedEvent[];
  start?: StatusPayload;
} {
  let start: StatusPayload | undefined;
  for (let index = log.length - 1; index >= 0; index -= 1) {
    const { type, payload } = log[index] as SessionEvent;
    if (type !== 'status') continue;
    if (payload?.status === 'turn_started') start ??= payload;
    if (isTurnEndStatus(payload?.status)) {
      return { events: log.slice(start ? index + 1 : index), start };
    }
  }
  return { events: log, start };
}
