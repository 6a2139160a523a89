import { ApiError } from '../../api/errors.ts';
import type { Scheduler } from '../../runtime.ts';
import { RECONNECT_POLICY } from '../reconnect.ts';

export interface CooldownOptions {
  scheduler: Pick<Scheduler, 'now' | 'setTimeout'>;
  /** Draws from [0, 1). */
  random: () => number;
}

/** One pause for the history requests of all sessions, begun when the service says "too many". */
export interface Cooldown {
  leftMs: () => number;
  wait: () => Promise<void>;
  /** Starts or extends the pause when the error is a rate limit, and tells whether it is. */
  note: (error: unknown) => boolean;
}

export function createCooldown({ scheduler, random }: CooldownOptions): Cooldown {
  let until = 0;
  const leftMs = () => Math.max(0, until - scheduler.now());

  return {
    leftMs,
    async wait() {
      // Another session's answer may extend the pause meanwhile.
      for (let delayMs = leftMs(); delayMs > 0; delayMs = leftMs()) {
        await new Promise<void>((resolve) => scheduler.setTimeout(resolve, delayMs));
      }
    },
    note(error) {
      if (!(error instanceof ApiError)) return false;
      if (error.code !== 'RATE_LIMITED' && error.status !== 429) return false;
      until = Math.max(until, scheduler.now() + pauseMs(error.retryAfter, random()));
      return true;
    },
  };
}

function pauseMs(retryAfter: number | undefined, random: number): number {
  const { rateLimitedDefaultMs, rateLimitedJitterMs, maxMs } = RECONNECT_POLICY;
  const isUsable = Number.isInteger(retryAfter) && (retryAfter ?? -1) >= 0;
  const askedMs = isUsable ? (retryAfter ?? 0) * 1000 : rateLimitedDefaultMs;
  return Math.min(askedMs, maxMs) + Math.floor(random * rateLimitedJitterMs);
}
