import type { Plan, SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { localeOf } from '@qd/core/language.ts';
import type { Language } from '@qd/core/text.ts';
import { isStripeSubscription, plusStateOf } from '#account/plus/index.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { serverTexts as texts } from '../serverTexts.ts';

// What the cloud server has and costs, in words.

const MEGABYTE = 1024 ** 2;
const GIGABYTE = 1024 ** 3;
export const UNKNOWN = '—';

export function formatBytes(bytes: number): string {
  const gigabytes = bytes / GIGABYTE;
  if (gigabytes < 1) return `${Math.max(0, Math.round(bytes / MEGABYTE))} MB`;
  return `${gigabytes < 10 ? Math.round(gigabytes * 10) / 10 : Math.round(gigabytes)} GB`;
}

export function formatStorage(
  plan: Plan | undefined,
  storage: Environment['storage'],
  t = translate,
): string {
  const { used_bytes: used = 0, total_bytes: total = 0 } = storage ?? {};
  const usage = storage && `${formatBytes(used)} / ${formatBytes(total)}`;
  if (!plan?.disk_gib) return usage ?? UNKNOWN;
  const size = `${plan.disk_gib} GB`;
  return usage ? `${size} · ${t(texts.used, { v: usage })}` : size;
}

export function formatTraffic(
  plan: Plan | undefined,
  status: DesktopStatus | undefined,
  t = translate,
): string {
  const { traffic_used_bytes: used = 0, traffic_limit_bytes: limit } = status ?? {};
  const month = plan?.traffic_gb_per_month;
  const today = limit && { used: formatBytes(used), limit: formatBytes(limit) };
  const parts = [
    month && t(texts.outbound, { n: month }),
    today && t(texts.desktopToday, today),
  ].filter(Boolean);
  return parts.join(' · ') || UNKNOWN;
}

export function formatMoney(cents: number, currency = 'USD', language = currentLang()): string {
  const amount = cents / 100;
  if (currency.toUpperCase() === 'USD') return `$${amount.toFixed(2)}`;
  return new Intl.NumberFormat(localeOf(language), { style: 'currency', currency }).format(amount);
}

export function formatMonthDay(date: string | undefined, language: Language): string {
  const timeMs = parseTimeMs(date);
  if (timeMs === undefined) return UNKNOWN;
  const format = new Intl.DateTimeFormat(localeOf(language), { month: 'long', day: 'numeric' });
  return format.format(timeMs);
}

/** Whether the next payment follows by itself. */
export function renewsItself(detail: SubscriptionDetail | undefined): boolean {
  return (
    isStripeSubscription(detail) &&
    plusStateOf(detail)?.state !== 'canceled_pending' &&
    !detail?.subscription?.cancel_at_period_end
  );
}

/**
 * Whether to offer a server rather than show one. Workspaces without any word of a plan may have one
 * all the same.
 */
export function isToBeOffered(
  detail: SubscriptionDetail | undefined,
  env: Environment | null,
): boolean {
  if (!detail) return false;
  const plus = plusStateOf(detail);
  return plus ? plus.state === 'none' || plus.state === 'expired' : env === null;
}
