import type { PlusSummary, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { SUBSCRIPTION_STATES, type SubscriptionState } from '@qd/contracts/common.ts';

type Plus = PlusSummary | null | undefined;

/** The detail's plan with a state that this version knows; null where the service tells of none. */
export function plusStateOf(detail: SubscriptionDetail | undefined): PlusSummary | null {
  const plus = detail?.plus;
  if (typeof plus?.state !== 'string') return null;
  if (isKnownState(plus.state)) return plus;
  return { ...plus, state: plus.runnable === true ? 'active' : 'none' };
}

/** There is a plan, whatever its payments do. */
export function plusIsOn(plus: Plus): boolean {
  return Boolean(plus) && !hasEnded(plus);
}

/** The plan is known to be missing or over. Without any word of a plan it isn’t. */
export function plusIsOff(detail: SubscriptionDetail | undefined): boolean {
  return hasEnded(plusStateOf(detail));
}

/** The plan is in force: its cloud server is set up. */
export function plusIsActive(plus: Plus): boolean {
  return ['active', 'past_due', 'canceled_pending'].includes(plus?.state ?? '');
}

/** Paid online. Only then does it renew by itself, and its payments can be managed. */
export function isStripeSubscription(detail: SubscriptionDetail | undefined): boolean {
  return detail?.subscription?.payment_channel === 'stripe';
}

export function plusPeriodEnd(
  detail: SubscriptionDetail | undefined,
  plus: Plus,
): string | undefined {
  const { current_period_end, expires_at } = detail?.subscription ?? {};
  return plus?.current_period_end ?? current_period_end ?? expires_at ?? undefined;
}

function hasEnded(plus: Plus): boolean {
  return plus?.state === 'none' || plus?.state === 'expired';
}

function isKnownState(state: string): state is SubscriptionState {
  return SUBSCRIPTION_STATES.some((known) => known === state);
}
