import { serviceNow } from '@qd/browser/serviceClock.ts';
type DateLike = Date | string | number | null | undefined;

const NOTHING = '-';

export interface DateTimeOptions {
  locale?: string;
  now?: DateLike;
  timeZone?: string;
}

/** A short date and time; the year only when it isn't the current one. */
export function formatDateTime(
  value: DateLike,
  { locale = 'en-US', now = new Date(serviceNow()), timeZone }: DateTimeOptions = {},
): string {
  const date = dateOf(value);
  const today = dateOf(now);
  if (!date || !today) return NOTHING;

  const yearOf = (time: Date) =>
    new Intl.DateTimeFormat('en-US', { year: 'numeric', timeZone }).format(time);
  return new Intl.DateTimeFormat(locale, {
    year: yearOf(date) === yearOf(today) ? undefined : 'numeric',
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    // `hour12: false` would write midnight as 24.
    hourCycle: 'h23',
    timeZone,
  }).format(date);
}

export function formatDateTimeZh(value: DateLike): string {
  return formatDateTime(value, { locale: 'zh-CN' });
}

export function formatDateZh(value: DateLike): string {
  const date = dateOf(value);
  if (!date) return NOTHING;
  return date.toLocaleDateString('zh-CN', { year: 'numeric', month: '2-digit', day: '2-digit' });
}

export function formatCents(cents: number, currency = 'USD'): string {
  const amount = (cents / 100).toFixed(2);
  return currency === 'USD' ? `$${amount}` : amount;
}

export function formatUsd(dollars: number): string {
  return `$${dollars.toFixed(2)}`;
}

const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

/** The size of a file; empty when it isn't known. */
export function formatFileSize(bytes: number | undefined): string {
  if (!bytes) return '';
  if (bytes >= MEGABYTE) return `${(bytes / MEGABYTE).toFixed(1)} MB`;
  return `${Math.max(1, Math.round(bytes / KILOBYTE))} KB`;
}

function dateOf(value: DateLike): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? undefined : date;
}
