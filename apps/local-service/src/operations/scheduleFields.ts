import { nextCronTime, parseCron } from '../agent/cron.ts';
import type { Params } from '../operation.ts';
import { invalid, readText, requireText } from '../params.ts';

// What timers and tasks have in common when they are saved.

const HOUR_MS = 60 * 60_000;

export interface CronLimits {
  timezone: string;
  nowMs: number;
  /** The shortest time between two runs. */
  minIntervalMs: number;
}

/** The rule fits some day, and never twice within the shortest interval. */
export function readCron(params: Params, limits: CronLimits): string | undefined {
  const cron = readText(params, 'cron');
  if (!cron) return undefined;
  const { timezone, nowMs, minIntervalMs } = limits;
  const rule = parseCron(cron);
  const firstMs = rule && nextCronTime(rule, timezone, nowMs);
  if (!rule || !firstMs) throw invalid('cron');
  // Minutes repeat every hour, so one hour shows every short distance.
  for (let lastMs = firstMs; lastMs <= firstMs + HOUR_MS;) {
    const nextMs = nextCronTime(rule, timezone, lastMs) ?? Infinity;
    if (nextMs - lastMs < minIntervalMs) throw invalid('cron');
    lastMs = nextMs;
  }
  return cron;
}

export function readZone(params: Params): string {
  const timezone = requireText(params, 'timezone');
  try {
    return new Intl.DateTimeFormat('en', { timeZone: timezone }).resolvedOptions().timeZone;
  } catch {
    throw invalid('timezone');
  }
}
