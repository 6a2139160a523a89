import { localeOf } from '@qd/core/language.ts';
import { formatMessage, type Language } from '@qd/core/text.ts';
import type { UsageAmount } from './usageEntries.ts';
import { usageTexts as texts } from './usageTexts.ts';

export type UsageMetric = 'tokens' | 'cost';
export type UsageFormat = ReturnType<typeof createUsageFormat>;

/** What isn't known, or not yet. */
export const UNKNOWN = '—';

/** Writes numbers and days in one language. There may be thousands, so the formats are made once. */
export function createUsageFormat(language: Language) {
  const locale = localeOf(language);
  const whole = new Intl.NumberFormat(locale, { maximumFractionDigits: 0 });
  const compact = new Intl.NumberFormat(locale, { notation: 'compact', maximumFractionDigits: 1 });
  const dollars = new Intl.NumberFormat(locale, {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  const fullDay = new Intl.DateTimeFormat(locale, {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
  });
  const shortDay = new Intl.DateTimeFormat(locale, { month: 'short', day: 'numeric' });

  function money(cost: number | null): string {
    return cost === null ? UNKNOWN : `$${dollars.format(cost / 1_000_000)}`;
  }

  /** Says so where requests without a price are missing from it. */
  function costText({ cost, uncosted }: UsageAmount): string {
    if (cost === null || uncosted === 0) return money(cost);
    return formatMessage(texts.partial, language, { money: money(cost) });
  }

  function period(first: Date, last: Date): string {
    if (first.getTime() === last.getTime()) return fullDay.format(first);
    if (language === 'en') return fullDay.formatRange(first, last);
    // The format's own ranges repeat what both days share.
    const isSameYear = first.getFullYear() === last.getFullYear();
    const isSameMonth = isSameYear && first.getMonth() === last.getMonth();
    const end = isSameMonth
      ? `${last.getDate()}日`
      : (isSameYear ? shortDay : fullDay).format(last);
    return `${fullDay.format(first)} – ${end}`;
  }

  return {
    tokens: (count: number) => whole.format(count),
    compactTokens: (count: number) => compact.format(count),
    money,
    costText,
    day: (day: Date) => fullDay.format(day),
    shortDay: (day: Date) => shortDay.format(day),
    period,
    /** All of an amount, for a bar or a tooltip. */
    full: (amount: UsageAmount, metric: UsageMetric) =>
      metric === 'tokens'
        ? `${whole.format(amount.tokens)} tokens`
        : formatMessage(texts.estimate, language, { money: costText(amount) }),
  };
}
