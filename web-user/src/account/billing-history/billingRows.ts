import type { BillingOrder, Plan } from '@qd/contracts/billing.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import { cloudServerTexts, OS_FAMILY_NAMES } from '../cloudServerTexts.ts';
import { billingTexts as texts, orderKindTexts } from './billingTexts.ts';

export type DisplayStatus = 'success' | 'failed' | 'pending' | 'refunded' | 'unknown';

const statusTexts: Readonly<Record<DisplayStatus, TextPair>> = {
  success: { zh: '成功', en: 'Succeeded' },
  failed: { zh: '失败', en: 'Failed' },
  pending: { zh: '处理中', en: 'Processing' },
  refunded: { zh: '已退款', en: 'Refunded' },
  unknown: { zh: '未知', en: 'Unknown' },
};

const ORDER_STATUSES: Readonly<Record<string, DisplayStatus>> = {
  paid: 'success',
  closed: 'failed',
  pending: 'pending',
  refunded: 'refunded',
};

const GIFT_STATUSES: Readonly<Record<string, DisplayStatus>> = {
  granted: 'success',
  failed: 'failed',
  pending: 'pending',
  manual_review: 'pending',
};

/** One line of the history: an order, or the credit that came with it. */
export interface BillingRow {
  key: string;
  /** In milliseconds. */
  at: number;
  item: string;
  /** Below 0 for what was paid, above for what was given. */
  amountUsd: number;
  gift: boolean;
  status: DisplayStatus;
  /** More about the status. */
  statusNote?: string;
  /** The order still waits for its payment. */
  unpaid: boolean;
}

/** The newest first. Orders without a readable time are left out. */
export function billingRows(
  orders: readonly BillingOrder[],
  plans: readonly Plan[],
  t: Translate,
): BillingRow[] {
  const planById = new Map(plans.map((plan) => [plan.plan_id, plan]));
  return orders
    .flatMap((order) => {
      const at = Date.parse(order.created_at ?? '');
      if (Number.isNaN(at)) return [];
      const plan = planById.get(order.plan_id ?? '');
      const gift = giftRow(order, at, t);
      return [orderRow(order, plan, at, t), ...(gift ? [gift] : [])];
    })
    .toSorted((a, b) => b.at - a.at || Number(a.gift) - Number(b.gift));
}

/** Without a sign where nothing has been paid yet. */
export function billingAmountText(row: BillingRow): string {
  const amount = Math.abs(row.amountUsd).toFixed(2);
  if (row.unpaid || row.amountUsd === 0) return amount;
  return `${row.amountUsd > 0 ? '+' : '−'}${amount}`;
}

export function billingStatusText({ unpaid, status }: BillingRow, t: Translate): string {
  return t(unpaid ? texts.awaitingPayment : statusTexts[status]);
}

function orderRow(
  order: BillingOrder,
  plan: Plan | undefined,
  at: number,
  t: Translate,
): BillingRow {
  const { order_no, amount_cents = 0, status } = order;
  const statusNote = noteOf(order, t);
  return {
    key: order_no,
    at,
    item: itemOf(order, plan, t),
    amountUsd: amount_cents > 0 ? -amount_cents / 100 : 0,
    gift: false,
    status: lookUp(ORDER_STATUSES, status) ?? 'unknown',
    ...(statusNote && { statusNote }),
    unpaid: status === 'pending',
  };
}

function giftRow(
  { order_no, gift_amount_usd = 0, gift_status }: BillingOrder,
  at: number,
  t: Translate,
): BillingRow | undefined {
  if (!(gift_amount_usd > 0)) return undefined;
  return {
    key: `${order_no}-gift`,
    at,
    item: t(texts.bonus),
    amountUsd: gift_amount_usd,
    gift: true,
    status: lookUp(GIFT_STATUSES, gift_status) ?? 'unknown',
    ...(gift_status === 'manual_review' && { statusNote: t(texts.manualReview) }),
    unpaid: false,
  };
}

function itemOf({ kind }: BillingOrder, plan: Plan | undefined, t: Translate): string {
  if (plan?.included_model_plan) return t(plusText(plan));
  const label = lookUp(orderKindTexts, kind);
  return [t(cloudServerTexts.title), plan && serverOf(plan), label && t(label)]
    .filter(Boolean)
    .join(' · ');
}

function plusText({ period_days: days = 0 }: Plan): TextPair {
  if (days >= 28 && days <= 31) return texts.plusMonthly;
  return days === 365 || days === 366 ? texts.plusYearly : texts.plus;
}

function serverOf({ os_family, name }: Plan): string {
  return [lookUp(OS_FAMILY_NAMES, os_family) ?? os_family, name].filter(Boolean).join(' ');
}

function noteOf({ status, closed_reason: reason }: BillingOrder, t: Translate): string | undefined {
  if (status === 'pending') return t(texts.unpaid);
  if (status !== 'closed') return undefined;
  return reason ? t(texts.closedBecause, { reason }) : t(texts.closed);
}
