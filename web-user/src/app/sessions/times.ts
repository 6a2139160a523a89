import { serviceNow } from '@qd/browser/serviceClock.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';

const NOTHING: TextPair = { zh: '', en: '' };
export const JUST_NOW: TextPair = { zh: '刚刚', en: 'Just now' };
const TODAY: TextPair = { zh: '今天', en: 'Today' };
const EARLIER: TextPair = { zh: '更早', en: 'Earlier' };

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const DAY_MS = DAY * 1000;

/** An ISO time, or epoch milliseconds. */
type Time = string | number | undefined;

/** How long ago, as it stands alone. Empty without a readable time; a future one counts as now. */
export function relativeTime(time: Time, nowMs = serviceNow()): TextPair {
  const timeMs = typeof time === 'number' ? time : parseTimeMs(time);
  if (timeMs === undefined) return NOTHING;

  const seconds = Math.round((nowMs - timeMs) / 1000);
  if (seconds < MINUTE) return JUST_NOW;
  if (seconds < HOUR) {
    const minutes = Math.floor(seconds / MINUTE);
    return { zh: `${minutes} 分钟前`, en: `${minutes} min ago` };
  }
  if (seconds < DAY) {
    const hours = Math.floor(seconds / HOUR);
    return { zh: `${hours} 小时前`, en: `${hours} hr ago` };
  }
  const days = Math.floor(seconds / DAY);
  return days < 7 ? { zh: `${days} 天前`, en: `${days}d ago` } : dateText(timeMs);
}

/** The same within a text, as in "Updated just now". */
export function timeAgo(time: Time, nowMs?: number): TextPair {
  const ago = relativeTime(time, nowMs);
  return ago === JUST_NOW ? { ...ago, en: 'just now' } : ago;
}

/** Month and day, as the user's clock has them. */
function dateText(timeMs: number): TextPair {
  const date = new Date(timeMs);
  return {
    zh: `${date.getMonth() + 1}月${date.getDate()}日`,
    en: date.toLocaleDateString('en-US', { month: 'short', day: 'numeric' }),
  };
}

/** The heading under which a list by days puts the time. */
export function dayGroup(iso: string | undefined, nowMs = serviceNow()): TextPair {
  const timeMs = parseTimeMs(iso);
  if (timeMs === undefined) return EARLIER;

  const days = daysBetween(timeMs, nowMs);
  if (days <= 0) return TODAY;
  return days === 1 ? commonWords.yesterday : dateText(timeMs);
}

/** How many times the user's clock passes midnight from the one time to the other. */
export function daysBetween(fromMs: number, toMs: number): number {
  // A day on which the clocks change has 23 or 25 hours.
  return Math.round((midnightMs(toMs) - midnightMs(fromMs)) / DAY_MS);
}

function midnightMs(timeMs: number): number {
  return new Date(timeMs).setHours(0, 0, 0, 0);
}
