import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { isRecord } from '@qd/core/json.ts';
import { createListeners, type Listeners } from '@qd/core/listeners.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';

/** State changes of sessions, of chats outside any project and of projects' sessions. */
export const STANDALONE_STATE_EVENT = 'standalone.session_state';
export const PROJECT_STATE_EVENT = 'project.session_state';

/** An event that the service sends to the user, whatever session is open. */
export interface UserEventRecord {
  event_type: string;
  payload: unknown;
  session_id?: string;
}

/** Hands each event to those who follow its type. */
export interface UserEventRouter {
  /** Returns the removal of the listener. */
  on: (eventType: string, listener: (event: UserEventRecord) => void) => () => void;
  emit: (event: UserEventRecord) => void;
}

export function createUserEventRouter(): UserEventRouter {
  const byType = new Map<string, Listeners<UserEventRecord>>();

  return {
    on(eventType, listener) {
      const listeners = byType.get(eventType) ?? createListeners<UserEventRecord>();
      byType.set(eventType, listeners);
      return listeners.add(listener);
    },
    emit: (event) => byType.get(event.event_type)?.emit(event),
  };
}

/** Hands the realtime client's events for the user to the router. Returns the end of it. */
export function bridgeUserEvents(
  client: Pick<RealtimeClient, 'onUserEvent' | 'onAnySessionState'>,
  router: Pick<UserEventRouter, 'emit'>,
): () => void {
  const stopEvents = client.onUserEvent(({ type, payload, session_id }) => {
    if (type) router.emit(recordOf(type, payload, session_id));
  });
  const stopStates = client.onAnySessionState((event) => {
    const state = isRecord(event.payload) ? event.payload : {};
    const sessionId = event.session_id || sessionIdIn(state);
    if (state.standalone === true) {
      router.emit(recordOf(STANDALONE_STATE_EVENT, event.payload, sessionId));
    } else if (sessionId) {
      router.emit(recordOf(PROJECT_STATE_EVENT, event.payload, sessionId));
    }
  });

  return () => {
    stopEvents();
    stopStates();
  };
}

function recordOf(
  eventType: string,
  payload: SocketEvent['payload'],
  sessionId: string | undefined,
): UserEventRecord {
  const record: UserEventRecord = { event_type: eventType, payload };
  if (sessionId) record.session_id = sessionId;
  return record;
}

function sessionIdIn({ session_id }: Record<string, unknown>): string | undefined {
  return typeof session_id === 'string' ? session_id : undefined;
}
