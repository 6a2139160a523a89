import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { formatPair, type TextPair, type TextValues } from '@qd/core/text.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';
import { isWallTime, zonedDateTimeParts } from './zones.ts';

export type Repeat = 'once' | 'daily' | 'weekdays' | 'weekly' | 'interval' | 'existing';

/** One schedule as the form shows it. */
export interface RepeatRule {
  /** `existing` keeps a rule that none of the others can say. */
  repeat: Repeat;
  /** HH:MM */
  time: string;
  /** One digit; 0 is Sunday. */
  weekday: string;
  /** The length of an interval. */
  minutes: number;
  /** The stored rule, word for word. */
  existing: string;
  /** YYYY-MM-DD in the task's zone, or empty. */
  date: string;
}

export type TaskKind = ScheduleTask['kind'];

/** The lengths that a rule can say in a single step. */
const INTERVAL_STEPS: readonly number[] = [1, 5, 10, 15, 20, 30, 60];

export const HALF_HOUR_SLOTS: readonly string[] = Array.from({ length: 48 }, (_, slot) => {
  const hour = String(Math.floor(slot / 2)).padStart(2, '0');
  return `${hour}:${slot % 2 ? '30' : '00'}`;
});

const WEEKDAY_SHORT: readonly TextPair[] = [
  texts.wd0,
  texts.wd1,
  texts.wd2,
  texts.wd3,
  texts.wd4,
  texts.wd5,
  texts.wd6,
];
const WEEKDAY_NAMES: readonly TextPair[] = [
  texts.day0,
  texts.day1,
  texts.day2,
  texts.day3,
  texts.day4,
  texts.day5,
  texts.day6,
];

export function minIntervalMinutes(kind: TaskKind): number {
  return kind === 'agent' ? 15 : 1;
}

export function intervalChoices(kind: TaskKind): number[] {
  return INTERVAL_STEPS.filter((minutes) => minutes >= minIntervalMinutes(kind));
}

/** “15 min”, and whole hours as such. */
export function intervalLabel(minutes: number): string {
  return minutes % 60 === 0
    ? translate(texts.hours, { n: minutes / 60 })
    : translate(texts.minutes, { n: minutes });
}

/** “周一”, “Mon” */
export function weekdayShortLabel(weekday: number | string): string {
  return translate(texts.wdShort, { d: shortWeekday(weekday) });
}

/** As it stands behind “每周”, where the label would say the word twice. */
export function shortWeekday(weekday: number | string): string {
  return translate(WEEKDAY_SHORT[Number(weekday)]!);
}

export function weekdayName(weekday: number | string): string {
  return translate(WEEKDAY_NAMES[Number(weekday)]!);
}

/** What the stored schedule means. A new task runs each day at 09:00. */
export function parseRepeatRule(cron = '0 9 * * *', runOnceAt?: string, zone?: string): RepeatRule {
  const kept: RepeatRule = {
    repeat: 'existing',
    time: '09:00',
    weekday: '1',
    minutes: 15,
    existing: cron,
    date: '',
  };
  if (runOnceAt) {
    return { ...kept, ...zonedDateTimeParts(runOnceAt, zone), repeat: 'once', existing: '' };
  }

  const [, minute = '', hour = '', day = ''] =
    /^(\d+) (\d+) \* \* (\*|1-5|[0-6])$/.exec(cron) ?? [];
  if (day && Number(minute) < 60 && Number(hour) < 24) {
    const time = `${twoDigits(hour)}:${twoDigits(minute)}`;
    if (day === '*') return { ...kept, repeat: 'daily', time };
    if (day === '1-5') return { ...kept, repeat: 'weekdays', time };
    return { ...kept, repeat: 'weekly', time, weekday: day };
  }
  const minutes = intervalOf(cron);
  return minutes ? { ...kept, repeat: 'interval', minutes } : kept;
}

/** The rule to store; empty for a task that runs once. Throws what is wrong. */
export function buildCron(rule: RepeatRule, kind: TaskKind): string {
  const { repeat, time, weekday, minutes, existing } = rule;
  if (repeat === 'once') return '';
  if (repeat === 'existing') return existing;
  if (repeat === 'interval') {
    if (!intervalChoices(kind).includes(minutes)) {
      const values = { kind: kindText(kind), n: minIntervalMinutes(kind) };
      throw scheduleError(formatPair(texts.minInterval, values));
    }
    return minutes === 60 ? '0 * * * *' : `*/${minutes} * * * *`;
  }

  if (!isWallTime(time)) throw scheduleError(texts.badTime);
  if (!/^[0-6]$/.test(weekday)) throw scheduleError(texts.badWeekday);
  const [hour, minute] = time.split(':').map(Number);
  const day = { daily: '*', weekdays: '1-5', weekly: weekday }[repeat];
  return `${minute} ${hour} * * ${day}`;
}

/** As it stands before “tasks” and “任务”. */
export function kindText(kind: TaskKind): TextPair {
  return kind === 'agent' ? texts.agentKind : texts.scriptKind;
}

/** Something to mend before the task is sent. The message is in the language of the moment. */
export function scheduleError(text: TextPair, values?: TextValues): ZhEnError {
  const pair = formatPair(text, values);
  const error = new ZhEnError(pair);
  error.message = pair[currentLang()];
  return error;
}

function intervalOf(cron: string): number | undefined {
  if (cron === '* * * * *') return 1;
  if (cron === '0 * * * *') return 60;
  const minutes = Number(/^\*\/(\d+) \* \* \* \*$/.exec(cron)?.[1]);
  return INTERVAL_STEPS.includes(minutes) ? minutes : undefined;
}

function twoDigits(number: string): string {
  return String(Number(number)).padStart(2, '0');
}
