import { recordOf } from '../json.ts';

/**
 * The service's contract for reconnecting: how long to wait after which kind of loss. Pure rules;
 * `random` is always a draw from [0, 1) and times are milliseconds.
 */
export const RECONNECT_POLICY = {
  /** The n-th failure in a row takes the n-th step; the last one repeats for good. */
  backoffStepsMs: [1000, 2000, 5000, 10_000, 30_000],
  jitterMin: 0.5,
  jitterMax: 1.5,
  maxMs: 30_000,
  /** Close codes that mean "the service restarts". */
  restartCloseCodes: [1012, 1001],
  restartSpreadMs: 3000,
  /** So long after a restart, refused attempts are retried fast instead of backing off. */
  restartWindowMs: 180_000,
  fastRetryBaseMs: 2000,
  fastRetrySpreadMs: 1000,
  rateLimitedDefaultMs: 5000,
  rateLimitedJitterMs: 1000,
  kickSpreadMs: 1500,
} as const;

export function backoffStepDelay(
  attempt: number,
  random: number,
  factor: number,
  capMs: number,
): number {
  const { backoffStepsMs, jitterMin, jitterMax } = RECONNECT_POLICY;
  const index = Math.min(Math.max(0, Math.floor(attempt)), backoffStepsMs.length - 1);
  const jitter = jitterMin + clampUnit(random) * (jitterMax - jitterMin);
  return Math.min(Math.round((backoffStepsMs[index] ?? 0) * factor * jitter), capMs);
}

/** While offline or in the background: between half the cap and the cap. */
export function offlineRetryDelay(random: number, capMs: number): number {
  return Math.round(capMs * (0.5 + random * 0.5));
}

export function isRestartClose(code: number | undefined): boolean {
  return (RECONNECT_POLICY.restartCloseCodes as readonly unknown[]).includes(code);
}

/** The wait that the restarting service asks for, or else a spread that keeps clients apart. */
export function restartDelay(closeReason: string | undefined, random: number): number {
  return parseRetryAfterMs(closeReason) ?? Math.floor(random * RECONNECT_POLICY.restartSpreadMs);
}

/** Reads `{"retry_after_ms": …}`. Older services close with plain text, a killed one with none. */
export function parseRetryAfterMs(closeReason: string | undefined): number | undefined {
  const { retry_after_ms: delayMs } = recordOf(closeReason);
  if (typeof delayMs !== 'number' || !Number.isInteger(delayMs) || delayMs < 0) return undefined;
  return Math.min(delayMs, RECONNECT_POLICY.maxMs);
}

function clampUnit(value: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(value, 0), 1) : 0;
}
