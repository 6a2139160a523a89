import type { ListPlansResponse, Plan, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { translate } from '#kit/text/language.ts';
import { plusTexts } from './plusTexts.ts';

// What is offered, and for how much. Money is in whole cents, and a field that is null is absent.

export interface PlusPrice {
  cents: number;
  currency?: string | undefined;
  /** A test price. */
  test: boolean;
  /** The discount in words; empty without one. */
  off: string;
}

/** A cheaper first month. Both in cents. */
export interface IntroPrice {
  first: number;
  renewal: number;
}

/** The plan to offer: the asked one while it is on sale, else the one that brings most. */
export function pickOnSalePlan(
  plans: readonly Plan[] | undefined,
  planId?: string,
): Plan | undefined {
  const onSale = (plans ?? []).filter(({ status }) => status === 'on_sale');
  const asked = planId && onSale.find(({ plan_id }) => plan_id === planId);
  if (asked) return asked;
  return onSale.find((plan) => plan.included_model_plan || plan.geo_selectable) ?? onSale[0];
}

/** The buyer picks the region of the cloud server. */
export function isGeoSelectable({ geo_selectable, region }: Plan): boolean {
  return geo_selectable ?? !region;
}

export function testPriceOf(
  list: ListPlansResponse | undefined,
  plan: Plan | undefined,
): number | undefined {
  if (!list || !plan) return undefined;
  const isByPlan = list.plans?.some(hasTestPrice);
  return (isByPlan ? plan.test_price_cents : list.test_price_cents) ?? undefined;
}

/** This user gets test prices, and this plan has none: it must not be sold at its full price. */
export function isTestPlanUnavailable(
  list: ListPlansResponse | undefined,
  plan: Plan | undefined,
): boolean {
  if (!list || !plan || hasTestPrice(plan)) return false;
  if (list.test_price_listed !== undefined) return list.test_price_listed === true;
  return isThere(list.test_price_cents) && Boolean(list.plans?.some(hasTestPrice));
}

export function introPriceOf(plan: Plan | undefined): IntroPrice | undefined {
  const { price_cents, intro_price_cents: first, intro_renewal_price_cents: renewal } = plan ?? {};
  if (!isThere(price_cents) || !isThere(first) || !isThere(renewal)) return undefined;
  return price_cents > 0 && first < price_cents ? { first, renewal } : undefined;
}

/** How much less that is than the full price: in tenths that remain, or in percent that go. */
export function discountTag(cents: number, fullCents: number): string {
  if (fullCents <= 0 || cents >= fullCents) return '';
  // Multiplied first: a fraction such as 0.35 times 100 falls short of the whole number.
  const remaining = Math.round((cents * 100) / fullCents);
  const pct = Math.round(((fullCents - cents) * 100) / fullCents);
  if (remaining <= 0 || remaining >= 100 || pct <= 0 || pct >= 100) return '';
  return translate(plusTexts.offTag, { zhe: remaining / 10, pct });
}

/** What the subscription costs each month. */
export function plusPriceOf(detail: SubscriptionDetail | undefined): PlusPrice | undefined {
  const { plan, test_price_cents: test, intro_renewal_price_cents: renewal } = detail ?? {};
  if (!plan) return undefined;
  const full = plan.price_cents ?? 0;
  const currency = plan.currency ?? undefined;
  if (isThere(test)) return { cents: test, currency, test: true, off: '' };
  if (isThere(renewal)) {
    return { cents: renewal, currency, test: false, off: discountTag(renewal, full) };
  }
  return { cents: full, currency, test: false, off: '' };
}

/** What stands behind the price. */
export function priceTag({ test, off }: Pick<PlusPrice, 'test' | 'off'>): string {
  if (test) return testTag(true);
  return off && ` · ${off}`;
}

export function testTag(isTest: boolean): string {
  return isTest ? translate(plusTexts.testPriceTag) : '';
}

/** As in $49 and $9.90. */
export function formatPrice(cents: number, currency?: string | null): string {
  const amount = (cents / 100).toFixed(cents % 100 === 0 ? 0 : 2);
  const code = (currency || 'USD').toUpperCase();
  return code === 'USD' ? `$${amount}` : `${amount} ${code}`;
}

const hasTestPrice = ({ test_price_cents }: Plan): boolean => isThere(test_price_cents);

function isThere(value: number | null | undefined): value is number {
  return value !== undefined && value !== null;
}
