/*
 * Builds 130 billing orders from the running index and the time passed in, newest first except for
 * one New Year order at the end.
 */
import type { BillingOrder } from '@qd/contracts/billing.ts';

const DAY_MS = 24 * 60 * 60_000;
const KINDS = ['auto_renew', 'renew', 'new', 'complimentary', 'auto_renew'];
/**
 * Paired with KINDS by position: both have five entries, so the trial plan always goes with
 * complimentary, which costs 0.
 */
const PLAN_IDS = ['plus', 'server_us', 'plus', 'plus_trial', 'server_old'];
const GIFT_STATES = ['granted', 'failed', 'pending', 'manual_review'];

/** What the sample user has ordered in 14 months: of every kind, and with every outcome. */
export function sampleOrders(nowMs: number): BillingOrder[] {
  // The oldest of these, index 128, lies 128 × 3.3 + 1 = 423.4 days back.
  const orders = Array.from({ length: 129 }, (_, index): BillingOrder => {
    const kind = KINDS[index % KINDS.length]!;
    return {
      order_no: `T${10_129 - index}`,
      kind,
      ...outcomeOf(index),
      amount_cents: kind === 'complimentary' ? 0 : 2000 + (index % 3) * 1450,
      plan_id: PLAN_IDS[index % PLAN_IDS.length]!,
      ...(index % 4 === 0 && {
        gift_amount_usd: 10,
        gift_status: GIFT_STATES[(index / 4) % GIFT_STATES.length]!,
      }),
      created_at: new Date(nowMs - (index * 3.3 + 1) * DAY_MS).toISOString(),
    };
  });
  // In Shanghai, where billing has its days, the next year has begun.
  const lastYear = new Date(nowMs).getUTCFullYear() - 1;
  const atNewYear: BillingOrder = {
    ...{ order_no: 'T9999', kind: 'new', status: 'paid', amount_cents: 2000 },
    ...{ plan_id: 'server_old', created_at: `${lastYear}-12-31T23:30:00.000Z` },
  };
  return [...orders, atNewYear];
}

/**
 * The first match wins: index 22 fits both the expired rule (22 % 13 = 9) and the refunded one (22
 * % 17 = 5), and comes out as expired.
 */
function outcomeOf(index: number): Pick<BillingOrder, 'status' | 'closed_reason'> {
  if (index === 2) return { status: 'pending' };
  if (index % 11 === 7) return { status: 'closed', closed_reason: 'canceled_by_user' };
  if (index % 13 === 9) return { status: 'closed', closed_reason: 'expired' };
  if (index % 17 === 5) return { status: 'refunded' };
  return { status: 'paid' };
}
