import { localeOf } from '@qd/core/language.ts';
import { currentLang } from '#kit/text/language.ts';

/** How often a plan that is being set up is looked at. */
export const PLUS_POLL_MS = 3_000;
/** How long the result of a payment is awaited once the browser is back from the payment page. */
export const PLUS_ACTIVATION_LIMIT_MS = 90_000;
/** How long a payment in another window is awaited where its page has no known end. */
export const EXTERNAL_PAY_FALLBACK_MS = 30 * 60_000;
/** The longest wait for a payment in another window. */
export const EXTERNAL_PAY_MAX_MS = 10 * 60_000;

const GRACE_MS = 60_000;

/** How long to wait for a payment whose page ends at that time: a minute more. */
export function externalWaitLimit(
  expiresAt: string | undefined,
  nowMs: number,
  fallbackMs: number,
): number {
  const end = Date.parse(expiresAt ?? '');
  return Number.isNaN(end) ? fallbackMs : Math.max(end - nowMs + GRACE_MS, GRACE_MS);
}

/** Month and day, as the plan's screens write them. */
export function formatPlanDate(time: string | null | undefined): string {
  const date = new Date(time ?? '');
  if (Number.isNaN(date.getTime())) return '—';
  const language = currentLang();
  const month = language === 'zh' ? 'long' : 'short';
  return new Intl.DateTimeFormat(localeOf(language), { month, day: 'numeric' }).format(date);
}
