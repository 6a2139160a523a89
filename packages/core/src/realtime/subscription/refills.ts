import type { Scheduler, TimerHandle } from '../../runtime.ts';

export interface RefillsOptions {
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  /** So many fruitless backfills in a row give up a hole. */
  maxAttempts: number;
  delayMs: number;
  maxMs: number;
  refill: () => void;
}

/** When to ask for history again that has failed to come: later each time, until there is progress. */
export interface Refills {
  readonly isWaiting: boolean;
  /** How long to wait after what has happened so far. */
  readonly delayMs: number;
  wait: (delayMs: number) => void;
  cancel: () => void;
  /** New events have come. */
  noteProgress: () => void;
  /** History went by and left a hole open. True: give it up. */
  noteStalled: () => boolean;
  noteAnswer: () => void;
  /** Returns how many have failed in a row. */
  noteFailure: () => number;
}

export function createRefills(options: RefillsOptions): Refills {
  const { scheduler } = options;
  let timer: TimerHandle | undefined;
  /** Backfills in a row that left a hole open. */
  let stalled = 0;
  /** Backfills in a row that failed. */
  let failures = 0;

  function cancel(): void {
    scheduler.clearTimeout(timer);
    timer = undefined;
  }

  return {
    get isWaiting() {
      return timer !== undefined;
    },
    get delayMs() {
      const doublings = Math.max(0, Math.max(stalled, failures) - 1);
      return Math.min(options.maxMs, options.delayMs * 2 ** doublings);
    },
    wait(delayMs) {
      timer = scheduler.setTimeout(() => {
        timer = undefined;
        options.refill();
      }, delayMs);
    },
    cancel,
    noteProgress() {
      stalled = 0;
    },
    noteStalled() {
      stalled += 1;
      return stalled >= options.maxAttempts;
    },
    noteAnswer() {
      failures = 0;
    },
    noteFailure() {
      failures += 1;
      return failures;
    },
  };
}
