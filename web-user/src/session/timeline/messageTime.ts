/*
 * Turns the ISO time of a message into a short text in local time. Both exported functions parse
 * first and give up with an empty text if that fails; then they join a day from `dateText` with
 * hours and minutes from `clockTime`. Only `messageTime` compares with the present, to leave out
 * what the reader can fill in.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { formatMessage, type Language } from '@qd/core/text.ts';
import { daysBetween } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { timelineTexts } from './timelineTexts.ts';

/** The time of a message, with its day unless that is today. Empty without a readable time. */
export function messageTime(
  iso: string | undefined,
  language: Language,
  nowMs = serviceNow(),
): string {
  const timeMs = parseTimeMs(iso);
  if (timeMs === undefined) return '';

  const days = daysBetween(timeMs, nowMs);
  // A time ahead of the clock counts as today: 2 March, 09:05, seen on 1 March reads 09:05.
  if (days <= 0) return clockTime(timeMs);
  const isThisYear = new Date(timeMs).getFullYear() === new Date(nowMs).getFullYear();
  // Yesterday is tested before the year matters, so 31 December seen on 1 January needs no date.
  const day =
    days === 1 ? commonWords.yesterday[language] : dateText(timeMs, language, !isThisYear);
  return `${day} ${clockTime(timeMs)}`;
}

/** The same with its full date. */
export function fullMessageTime(iso: string | undefined, language: Language): string {
  const timeMs = parseTimeMs(iso);
  return timeMs === undefined ? '' : `${dateText(timeMs, language, true)} ${clockTime(timeMs)}`;
}

function dateText(timeMs: number, language: Language, withYear: boolean): string {
  const date = new Date(timeMs);
  const text = withYear ? timelineTexts.yearMonthDay : timelineTexts.monthDay;
  const values = { y: date.getFullYear(), m: date.getMonth() + 1, d: date.getDate() };
  return formatMessage(text, language, values);
}

function clockTime(timeMs: number): string {
  const date = new Date(timeMs);
  return [date.getHours(), date.getMinutes()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}
