import type { TextPair } from '@qd/core/text.ts';
import { usageTexts as texts } from './usageTexts.ts';

// Days are those of the user's calendar. They last 23 or 25 hours when the clocks change, so nothing
// here counts in hours.

interface RangeFacts {
  label: TextPair;
  /** Back from today, which counts. */
  days: number;
  /** That go into one bar of the chart. */
  barDays: number;
  barText: TextPair;
}

const daily = { barDays: 1, barText: texts.daily };

export const USAGE_RANGES = {
  7: { label: texts.range7, days: 7, ...daily },
  14: { label: texts.range14, days: 14, ...daily },
  30: { label: texts.range30, days: 30, ...daily },
  90: { label: texts.range90, days: 90, barDays: 7, barText: texts.weekly },
  /** The service keeps no more. */
  all: { label: texts.rangeAll, days: 366, barDays: 30, barText: texts.monthly },
} satisfies Record<string, RangeFacts>;

export type UsageRange = `${keyof typeof USAGE_RANGES}`;

/** What the service answers at once. */
const SLICE_DAYS = 366;

/** From a midnight to another, which doesn't count any more. */
export interface UsageWindow {
  start: Date;
  end: Date;
}

export function usageWindow(range: UsageRange, now: Date): UsageWindow {
  const end = addDays(now, 1);
  return { start: addDays(end, -USAGE_RANGES[range].days), end };
}

/** Parts of a window that the service answers. */
export function usageSlices({ start, end }: UsageWindow): UsageWindow[] {
  const slices: UsageWindow[] = [];
  for (let from = start; from < end; from = slices.at(-1)!.end) {
    const to = addDays(from, SLICE_DAYS);
    slices.push({ start: from, end: to < end ? to : end });
  }
  return slices;
}

/** The midnight that begins a day some days away. */
export function addDays(time: Date, count: number): Date {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate() + count);
}

/** As in 2026-03-10. */
export function dayKey(time: Date): string {
  return [
    String(time.getFullYear()).padStart(4, '0'),
    twoDigits(time.getMonth() + 1),
    twoDigits(time.getDate()),
  ].join('-');
}

/** Local time with its offset, as in 2026-03-10T00:00:00+01:00. */
export function localIsoTime(time: Date): string {
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':');
  const offset = -time.getTimezoneOffset();
  const minutes = Math.abs(offset);
  const sign = offset < 0 ? '-' : '+';
  return `${dayKey(time)}T${clock}${sign}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}

export function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
