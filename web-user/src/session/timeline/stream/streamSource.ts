import { lookUp } from '@qd/core/lookUp.ts';
import type { Store } from '@qd/core/stores/store.ts';
import type { StreamingState, StreamingStoreState } from '@qd/core/stores/streaming.ts';
import { useSyncExternalStore } from 'react';

/** What one session is writing at this moment. */
export interface StreamSource {
  /** Nothing while nothing streams. */
  readonly get: () => StreamingState | undefined;
  /** Returns the removal of the listener. */
  readonly subscribe: (listener: () => void) => () => void;
}

export const EMPTY_STREAM: StreamSource = { get: () => undefined, subscribe: () => () => {} };

export function sessionStream(store: Store<StreamingStoreState>, sessionId: string): StreamSource {
  return { get: () => lookUp(store.getState().bySession, sessionId), subscribe: store.subscribe };
}

/**
 * Reads from a stream, and draws again when what is read has changed. Text arrives many times a
 * second, so the selector returns the same object, or an equal text, as long as nothing has.
 */
export function useStreamed<Value>(
  { get, subscribe }: StreamSource,
  select: (state: StreamingState | undefined) => Value,
): Value {
  return useSyncExternalStore(subscribe, () => select(get()));
}
