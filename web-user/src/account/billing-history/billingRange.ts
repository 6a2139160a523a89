import type { TextPair } from '@qd/core/text.ts';

/** Billing has its days in one zone, wherever the user is. It has no summer time. */
export const BILLING_TIME_ZONE = 'Asia/Shanghai';
const OFFSET = '+08:00';
const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

export const BILLING_RANGE_PRESETS = [
  { id: 'all', label: { zh: '全部时间', en: 'All time' } },
  { id: 'month', label: { zh: '本月', en: 'This month' } },
  { id: '30', label: { zh: '近 30 天', en: 'Last 30 days' } },
  { id: '90', label: { zh: '近 90 天', en: 'Last 90 days' } },
  { id: 'custom', label: { zh: '自定义日期', en: 'Custom dates' } },
] as const satisfies readonly { id: string; label: TextPair }[];

export type BillingPreset = (typeof BILLING_RANGE_PRESETS)[number]['id'];

/** What the user has chosen. The days count for `custom` alone. */
export interface BillingFilter {
  range: BillingPreset;
  from: string;
  to: string;
}

/** Days, both of which count. Without them, all of the time on that side. */
export interface BillingRange {
  from?: string;
  to?: string;
}

export type BillingRangeError = 'missing' | 'order';

/** The day of billing at a moment, as in 2026-12-31. */
export function billingDay(timeMs: number): string {
  return inBillingZone(timeMs).slice(0, 10);
}

/** As in 2026-12-31 07:30:00. */
export function billingTimeFull(timeMs: number): string {
  return inBillingZone(timeMs).slice(0, 19).replace('T', ' ');
}

export function resolveBillingRange(
  { range, from, to }: BillingFilter,
  nowMs: number,
): BillingRange | { error: BillingRangeError } {
  const today = billingDay(nowMs);
  switch (range) {
    case 'all':
      return {};
    case 'month':
      return { from: `${today.slice(0, 8)}01`, to: today };
    case '30':
    case '90':
      return { from: daysBefore(nowMs, Number(range) - 1), to: today };
    case 'custom':
      if (!isDay(from) || !isDay(to)) return { error: 'missing' };
      return from > to ? { error: 'order' } : { from, to };
    default:
      return range satisfies never;
  }
}

/** What `custom` begins with. */
export function lastThirtyDays(nowMs: number): Required<BillingRange> {
  return { from: daysBefore(nowMs, 29), to: billingDay(nowMs) };
}

/** The range as the service wants it: from the first moment that counts to the first that doesn't. */
export function billingQuery({ from, to }: BillingRange): BillingRange {
  return {
    ...(from && { from: midnight(from) }),
    ...(to && { to: midnight(nextDay(to)) }),
  };
}

function inBillingZone(timeMs: number): string {
  return new Date(timeMs + 8 * HOUR_MS).toISOString();
}

function daysBefore(nowMs: number, count: number): string {
  return billingDay(nowMs - count * DAY_MS);
}

function midnight(day: string): string {
  return `${day}T00:00:00${OFFSET}`;
}

function nextDay(day: string): string {
  return billingDay(Date.parse(midnight(day)) + DAY_MS);
}

/** A day that the calendar has. */
function isDay(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false;
  const time = Date.parse(midnight(text));
  return !Number.isNaN(time) && billingDay(time) === text;
}
