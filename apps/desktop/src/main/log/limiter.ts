import { isRecent } from '../recent.ts';
import type { Log } from './fileLog.ts';

export interface LimiterOptions {
  write: Log;
  /** What the messages are about, as the notice of dropped ones calls it. */
  what: string;
  perMinute: number;
  cap: number;
  /** How long the cap holds; without it, for the whole run. */
  capWindowMs?: number;
  tag?: string;
  now?: () => number;
}

export interface Limiter {
  /** Whether the next message may pass. */
  take: () => boolean;
  /** Whether the message that has just passed was the last one under the cap. */
  full: () => boolean;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 3_600_000;

/** Lets one fault not fill the log. A window starts with the first message after the last one. */
export function limiter(options: LimiterOptions): Limiter {
  const { write, what, perMinute, cap, tag = '[renderer]', now = Date.now } = options;
  const { capWindowMs = Infinity } = options;
  let minute = { startMs: -Infinity, passed: 0, dropped: 0 };
  let capped = { startMs: -Infinity, passed: 0 };

  function take(): boolean {
    const nowMs = now();
    if (!isRecent(capped.startMs, capWindowMs, nowMs)) capped = { startMs: nowMs, passed: 0 };
    if (capped.passed >= cap) return false;

    if (!isRecent(minute.startMs, MINUTE_MS, nowMs)) {
      if (minute.dropped > 0) {
        write(`${tag} 上一分钟另有 ${minute.dropped} 条${what}未记录（限流）`);
      }
      minute = { startMs: nowMs, passed: 0, dropped: 0 };
    }
    if (minute.passed >= perMinute) {
      minute.dropped += 1;
      return false;
    }
    minute.passed += 1;
    capped.passed += 1;
    return true;
  }

  return { take, full: () => capped.passed === cap };
}

/** The log with a limit per minute and per hour. */
export function rateLimited(log: Log, what: string, perMinute: number, perHour: number): Log {
  const { take, full } = limiter({
    write: log,
    what,
    perMinute,
    cap: perHour,
    capWindowMs: HOUR_MS,
    tag: '[log]',
  });
  return (message) => {
    if (!take()) return;
    log(message);
    if (full()) log(`[log] 这一小时已记满 ${perHour} 条${what}，下一小时再记`);
  };
}
