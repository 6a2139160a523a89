import type { SocketClose } from './link.ts';
import {
  backoffStepDelay,
  isRestartClose,
  offlineRetryDelay,
  RECONNECT_POLICY,
  restartDelay,
} from '../reconnect.ts';

export interface BackoffOptions {
  /** Draws from [0, 1). */
  random: () => number;
  /** Length of the first step; scales the others. */
  baseMs: number;
  maxMs: number;
  /** Cap of the slow retries while offline or in the background. */
  backgroundMaxMs: number;
  /** Upper bound of the wait after the first loss of a connection that was up. */
  firstLossDelayMs: number;
}

export interface Loss {
  /** The handshake had been complete. */
  wasLive: boolean;
  close?: SocketClose;
}

export interface Surroundings {
  nowMs: number;
  isOffline: boolean;
  isForeground: boolean;
}

/**
 * Counts failures and tells how long to wait before the next attempt. A restart of the service costs
 * no step, and for a while after it refused attempts are retried fast without costing one either.
 */
export interface Backoff {
  /** Failures since the last reset. */
  readonly attempt: number;
  delayAfter: (loss: Loss, surroundings: Surroundings) => number;
  offlineDelay: () => number;
  reset: () => void;
  /** Takes back the failures counted while the network was reported offline. */
  forgiveOffline: () => void;
  endRestartWindow: () => void;
}

export function createBackoff(options: BackoffOptions): Backoff {
  const { random, maxMs } = options;
  const slowMaxMs = Math.max(maxMs, options.backgroundMaxMs);
  let attempt = 0;
  let offlineAttempts = 0;
  let restartWindowEnd: number | undefined;

  function delayAfter(loss: Loss, { nowMs, isOffline, isForeground }: Surroundings): number {
    const draw = random();
    if (isOffline) {
      attempt += 1;
      offlineAttempts += 1;
      return offlineRetryDelay(draw, slowMaxMs);
    }

    const isRestart = isRestartClose(loss.close?.code);
    const isInRestartWindow = restartWindowEnd !== undefined && nowMs < restartWindowEnd;
    if (isRestart && !isInRestartWindow) {
      restartWindowEnd = nowMs + RECONNECT_POLICY.restartWindowMs;
      return restartDelay(loss.close?.reason, draw);
    }
    if (isInRestartWindow && !isRestart && !loss.wasLive) {
      const { fastRetryBaseMs, fastRetrySpreadMs } = RECONNECT_POLICY;
      return fastRetryBaseMs + Math.floor(draw * fastRetrySpreadMs);
    }

    const isFirstLoss = loss.wasLive && attempt === 0 && !isRestart;
    const delayMs = isFirstLoss
      ? Math.round(options.firstLossDelayMs * draw)
      : stepDelay(draw, isForeground);
    attempt += 1;
    return delayMs;
  }

  function stepDelay(draw: number, isForeground: boolean): number {
    const hasTriedAllSteps = attempt >= RECONNECT_POLICY.backoffStepsMs.length;
    if (!isForeground && hasTriedAllSteps) return offlineRetryDelay(draw, slowMaxMs);
    return backoffStepDelay(attempt, draw, options.baseMs / 1000, maxMs);
  }

  return {
    get attempt() {
      return attempt;
    },
    delayAfter,
    offlineDelay: () => offlineRetryDelay(random(), slowMaxMs),
    reset() {
      attempt = 0;
      offlineAttempts = 0;
    },
    forgiveOffline() {
      attempt = Math.max(0, attempt - offlineAttempts);
      offlineAttempts = 0;
    },
    endRestartWindow() {
      restartWindowEnd = undefined;
    },
  };
}
