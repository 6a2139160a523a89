import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { defineTable } from '../state.ts';
import { nextCronTime, parseCron } from './cron.ts';

/** Tasks of projects and timers of sessions. */
export const schedules = defineTable<ScheduleTask>('schedules');

export function isTimer({ scope }: ScheduleTask): boolean {
  return scope === 'session';
}

/** Begins the client message id of every message that a project's task posts. */
export const SCHEDULE_ID_PREFIX = 'qd_schedule_';

export interface KeptRun extends ScheduleRun {
  task_id: string;
}

/** The runs of projects' tasks, the oldest first. */
export const scheduleRuns = defineTable<KeptRun>('schedule_runs');

/** When a task that is on runs next. */
export function nextRunAt(
  { enabled, cron, run_once_at, timezone }: ScheduleTask,
  nowMs: number,
): string | undefined {
  if (!enabled) return undefined;
  const rule = parseCron(cron ?? '');
  const atMs = rule && nextCronTime(rule, timezone, nowMs);
  return atMs ? new Date(atMs).toISOString() : run_once_at;
}
