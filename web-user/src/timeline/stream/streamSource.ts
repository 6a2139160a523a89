import type { StreamingState } from '@qd/core/stores/streaming.ts';

/** What one session is writing at this moment. */
export interface StreamSource {
  /** Nothing while nothing streams. */
  readonly get: () => StreamingState | undefined;
  /** Returns the removal of the listener. */
  readonly subscribe: (listener: () => void) => () => void;
}

export const EMPTY_STREAM: StreamSource = { get: () => undefined, subscribe: () => () => {} };
