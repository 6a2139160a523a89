import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import { timers } from '../timers.ts';

export interface EventBatch {
  /** `size`: roughly what the event weighs on its way. */
  add: (event: HelperEvent, size: number) => void;
  /** Hands on what has come together. */
  flush: () => void;
}

const EVENT_BATCH_MS = 50;
const EVENT_BATCH_BYTES = 65_536;

/** Keeps a busy program from sending the page a message for each event. */
export function createEventBatch(onEvents: (events: HelperEvent[]) => void): EventBatch {
  let events: HelperEvent[] = [];
  let size = 0;
  let timer: TimerHandle | undefined;

  function flush(): void {
    timers.clearTimeout(timer);
    timer = undefined;
    if (events.length === 0) return;
    const batch = events;
    events = [];
    size = 0;
    onEvents(batch);
  }

  return {
    add(event, eventSize) {
      events.push(event);
      size += eventSize;
      if (size >= EVENT_BATCH_BYTES) flush();
      else timer ??= timers.setTimeout(flush, EVENT_BATCH_MS);
    },
    flush,
  };
}
