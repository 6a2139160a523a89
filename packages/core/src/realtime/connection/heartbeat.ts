import type { Scheduler, TimerHandle } from '../../runtime.ts';

/** By so much a timer may fire before its time. */
const EARLY_MS = 5;

export interface HeartbeatOptions {
  scheduler: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
  /** Until the service names a period of its own. */
  periodMs: number;
  send: () => void;
  /** Nothing has arrived for a whole period. */
  onSilence: () => void;
  /** Somebody else is judging the silence. */
  isExcused?: () => boolean;
}

/** Keeps asking the other side for a sign of life. */
export interface Heartbeat {
  readonly periodMs: number;
  start: (periodMs: number | undefined) => void;
  ping: () => void;
  /** Asks now, and judges after this time. */
  checkWithin: (delayMs: number) => void;
  noteTraffic: () => void;
  stop: () => void;
}

export function createHeartbeat(options: HeartbeatOptions): Heartbeat {
  const { scheduler } = options;
  let { periodMs } = options;
  /** When the oldest ping was sent after which nothing has arrived. */
  let unansweredPingAt: number | undefined;
  let timer: TimerHandle | undefined;

  function ping(): void {
    unansweredPingAt ??= scheduler.now();
    options.send();
  }

  /**
   * Silence counts when a whole period has passed since a ping. A timer that a hidden page fired late
   * thus only sends a ping; the next one may judge.
   */
  function schedule(delayMs: number): void {
    scheduler.clearTimeout(timer);
    timer = scheduler.setTimeout(() => {
      const silentSince = unansweredPingAt ?? Infinity;
      const isSilent = scheduler.now() - silentSince + EARLY_MS >= Math.min(delayMs, periodMs);
      if (isSilent && !options.isExcused?.()) {
        options.onSilence();
        return;
      }
      ping();
      schedule(periodMs);
    }, delayMs);
  }

  return {
    get periodMs() {
      return periodMs;
    },
    start(wantedMs) {
      if (wantedMs && wantedMs > 0) periodMs = wantedMs;
      schedule(periodMs);
    },
    ping,
    checkWithin(delayMs) {
      ping();
      schedule(delayMs);
    },
    noteTraffic() {
      unansweredPingAt = undefined;
    },
    stop: () => scheduler.clearTimeout(timer),
  };
}
