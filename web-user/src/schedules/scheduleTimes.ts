import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { intervalLabel, parseRepeatRule, shortWeekday, weekdayShortLabel } from './repeatRule.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';
import { formatInZone, withZoneLabel, zonedDateTimeParts } from './zones.ts';

// How times and schedules read, by the calendar and the clocks of the task's zone.

const DAY_MS = 24 * 60 * 60_000;

/** “Tomorrow 09:00”. A text that is no time stays as it is. */
export function formatRunTime(
  at: string | undefined,
  zone: string | undefined,
  nowMs = serviceNow(),
): string {
  if (!at) return '—';
  const { date, time } = zonedDateTimeParts(at, zone);
  const today = zonedDateTimeParts(nowMs, zone).date;
  if (!date) return at;
  return `${dayText(date, Math.round((Date.parse(date) - Date.parse(today)) / DAY_MS))} ${time}`;
}

/** The time of a run with its zone, as “Tomorrow 09:00 (GMT+8 Shanghai)”. */
export function runTimeInZone(at: string, zone: string | undefined, nowMs?: number): string {
  return withZoneLabel(formatRunTime(at, zone, nowMs), zone, at);
}

/** The same for a task that may have no next run; empty then. */
export function draftNextRunText(nextRunAt: string | undefined, zone: string | undefined): string {
  return nextRunAt && !Number.isNaN(Date.parse(nextRunAt)) ? runTimeInZone(nextRunAt, zone) : '';
}

type TaskTimes = Partial<Pick<ScheduleTask, 'cron' | 'run_once_at' | 'timezone'>>;

/** One line for the whole schedule: “Weekdays 09:00 (GMT+8 Shanghai)”. */
export function describeSchedule(
  { cron = '', run_once_at: once, timezone: zone }: TaskTimes,
  nowMs = serviceNow(),
): string {
  if (once) {
    const when = formatRunTime(once, zone, nowMs);
    return withZoneLabel(translate(texts.onceAt, { when }), zone, once);
  }
  const { repeat, time, weekday, minutes } = parseRepeatRule(cron);
  switch (repeat) {
    case 'interval':
      return translate(texts.every, { span: intervalLabel(minutes) });
    case 'daily':
      return withZoneLabel(`${translate(texts.daily)} ${time}`, zone, nowMs);
    case 'weekdays':
      return withZoneLabel(`${translate(texts.weekdays)} ${time}`, zone, nowMs);
    case 'weekly': {
      const days = translate(texts.weeklyOn, { day: shortWeekday(weekday) });
      return withZoneLabel(`${days} ${time}`, zone, nowMs);
    }
    default:
      return withZoneLabel(monthlyText(cron) ?? cron, zone, nowMs);
  }
}

/** Of a task that runs on one day of each month. The form can't make one, but agents do. */
function monthlyText(cron: string): string | undefined {
  const [, minute, hour, day] = /^(\d+) (\d+) (\d+) \* \*$/.exec(cron) ?? [];
  if (!minute || !hour || !day) return undefined;
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`;
  return `${translate(texts.monthlyOn, { day })} ${time}`;
}

/** Today and the next six days as choices. A selected date that is none of them comes first. */
export function upcomingDateOptions(
  zone: string | undefined,
  selected = '',
  nowMs = serviceNow(),
): [date: string, label: string][] {
  const { date: today } = zonedDateTimeParts(nowMs, zone);
  // Calendar days, counted where each has 24 hours.
  const dates = today
    ? Array.from({ length: 7 }, (_, days) => isoDate(Date.parse(today) + days * DAY_MS))
    : [];
  const options = dates.map((date, days): [string, string] => [date, dateLabel(date, days)]);
  return selected && !dates.includes(selected) ? [[selected, selected], ...options] : options;
}

function dateLabel(date: string, days: number): string {
  const text = monthAndDay(date);
  if (days === 0) return `${translate(texts.today)} ${text}`;
  if (days === 1) return `${translate(texts.tomorrow)} ${text}`;
  return `${text} ${weekdayShortLabel(new Date(date).getUTCDay())}`;
}

function dayText(date: string, days: number): string {
  if (days === 0) return translate(texts.today);
  if (days === 1) return translate(texts.tomorrow);
  if (days === -1) return translate(commonWords.yesterday);
  return days > 1 && days < 7 ? weekdayShortLabel(new Date(date).getUTCDay()) : monthAndDay(date);
}

function monthAndDay(date: string): string {
  const month = currentLang() === 'zh' ? 'long' : 'short';
  return formatInZone(date, { timeZone: 'UTC', month, day: 'numeric' }) ?? date;
}

function isoDate(atMs: number): string {
  return new Date(atMs).toISOString().slice(0, 10);
}
