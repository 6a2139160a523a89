import { createListeners, type Listeners } from '@qd/core/listeners.ts';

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
