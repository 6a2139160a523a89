import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { translate } from '#kit/text/language.ts';
import { runTimeInZone } from './scheduleTimes.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

const MAX_NAME_LENGTH = 28;
/** An ellipsis that stands for less saves nothing. */
const MIN_LEFT_OUT = 6;

/** The first line of what the task is to do. */
export function defaultTaskName(prompt: string): string {
  const characters = Array.from(prompt.split('\n')[0]!.trim());
  if (characters.length === 0) return translate(texts.defaultName);
  if (characters.length < MAX_NAME_LENGTH + MIN_LEFT_OUT) return characters.join('');
  return `${characters.slice(0, MAX_NAME_LENGTH).join('')}…`;
}

export function createdToastText({ next_run_at, timezone }: ScheduleTask): string {
  if (!next_run_at) return translate(texts.created);
  return translate(texts.createdNext, { when: runTimeInZone(next_run_at, timezone) });
}

export function toggledToastText({ enabled, next_run_at, timezone }: ScheduleTask): string {
  if (!enabled) return translate(texts.paused);
  if (!next_run_at) return translate(texts.resumed);
  return translate(texts.resumedNext, { when: runTimeInZone(next_run_at, timezone) });
}
