import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import type { Session } from '@qd/contracts/session.ts';
import {
  isOneShotTimer,
  isSessionScopedTimer,
  sessionTimerState,
  timerOnBusy,
} from '@qd/core/domain/timers/sessionTimers.ts';
import { translate } from '#kit/text/language.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

// What the list of scheduled tasks says of the timers that stand in it.

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

export function isExpiredTimer(task: ScheduleTask, nowMs = serviceNow()): boolean {
  return isSessionScopedTimer(task) && sessionTimerState(task, nowMs) === 'expired';
}

export function isRenewableTimer(task: ScheduleTask): boolean {
  return isSessionScopedTimer(task) && !isOneShotTimer(task);
}

/** “Stops in 5 days; renewable”. Empty for what doesn't stop by itself. */
export function timerStopsText(task: ScheduleTask, nowMs = serviceNow()): string {
  const leftMs = Date.parse(task.expires_at ?? '') - nowMs;
  if (!isRenewableTimer(task) || Number.isNaN(leftMs)) return '';
  if (leftMs <= 0) return translate(texts.stopped);

  const isLong = leftMs >= DAY_MS;
  const n = Math.ceil(leftMs / (isLong ? DAY_MS : HOUR_MS));
  if (n === 1) return translate(isLong ? texts.stopInDay : texts.stopInHour);
  return translate(isLong ? texts.stopInDays : texts.stopInHours, { n });
}

export function busyPolicyText(task: ScheduleTask): string {
  return translate(timerOnBusy(task) === 'queue' ? texts.busyQueue : texts.busySkip);
}

/** Whether an action needs no running cloud server, as where the session runs on another device. */
export function skipsServerCheck(
  action: 'resume' | 'run',
  task: ScheduleTask,
  sessions: readonly Session[],
): boolean {
  if (action === 'resume') return true;
  const session = sessions.find(({ session_id }) => session_id === task.source_session_id);
  return isSessionScopedTimer(task) && session?.state === 'remote';
}
