/*
 * Sells plans to the user's workspace and manages the subscription that results. CreateOrder
 * stores a pending order and returns the page on which to pay it. It calls book.settle() before it
 * looks at the tables, as do GetSubscription and ListOrders. The portal and both renewal
 * operations go through requireOnlinePaid, which admits only subscriptions paid by Stripe. Orders
 * are kept with internal fields, which shownOrder removes before they go to a client.
 */
import { randomBytes } from 'node:crypto';
import type {
  BillingOrder,
  CreateOrderResponse,
  ListOrdersResponse,
  ListPlansResponse,
  Plan,
  PortalSession,
  SubscriptionDetail,
} from '@qd/contracts/billing.ts';
import type { ListGeosResponse } from '@qd/contracts/workspace.ts';
import { isLocalAddress } from '../http/origins.ts';
import {
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { hasPlanOf, orders, subscriptionOf, type KeptOrder, type OrderBook } from '../orders.ts';
import { invalid, readFlag, readInteger, readText, requireText } from '../params.ts';
import type { Payment } from '../payment.ts';
import { firstPriceOf, PLANS } from '../plans.ts';
import { HOME_REGION, regionOf, REGIONS } from '../regions.ts';
import { environments, ownWorkspace, subscriptions, type Subscription } from './workspace.ts';

export interface BillingOptions {
  book: OrderBook;
  payment: Pick<Payment, 'orderPage' | 'portalPage'>;
}

const PAYABLE_MS = 30 * 60_000;
const MAX_PAGE = 100;

/** Plans, and what the user has paid for them. */
export const billingHandlers = ({ book, payment }: BillingOptions) =>
  ({
    'billing.GetSubscription'(params, context): SubscriptionDetail {
      book.settle();
      const { workspace_id, region } = ownWorkspace(params, context);
      const row = subscriptionOf(context.state, workspace_id);
      // Without a plus the search finds nothing and `plan` is left out. The region and the
      // environment's state are likewise left out while the workspace has no environment.
      const plan = PLANS.find(({ plan_id }) => plan_id === row.plus?.plan_id);
      const server = environments(context.state).get(workspace_id);
      return {
        ...row,
        ...(plan && { plan }),
        ...(server && {
          region_display: regionOf(region).city[context.language],
          environment_state: server.state,
        }),
      };
    },

    /** What is on sale, and what the user has ordered before. */
    'billing.ListPlans'(params, { state, user }): ListPlansResponse {
      if (readFlag(params, 'include_off_sale')) return { plans: [...PLANS] };
      const own = [...orders(state).values()].filter((order) => order.user_id === user.user_id);
      const ordered = new Set(own.map(({ plan_id }) => plan_id));
      // A plan that is no longer on sale stays visible to whoever has ordered it, whatever became
      // of that order.
      return { plans: PLANS.filter((plan) => isOnSale(plan) || ordered.has(plan.plan_id)) };
    },

    'lifecycle.ListGeos': (_params, { language, origin }): ListGeosResponse => ({
      geos: REGIONS.map(({ geo_id, country_code, city, soldOut }) => ({
        geo_id,
        country_code,
        name: city[language],
        city: city[language],
        available: !soldOut,
        ...(soldOut && { reason: soldOut[language] }),
        probe_url: `${origin}/dev/v1/probe/${geo_id}`,
      })),
      default_geo: HOME_REGION.geo_id,
    }),

    'billing.CreateOrder'(params, context): CreateOrderResponse {
      book.settle();
      const { state, user, origin } = context;
      // The request's parameters aren't passed on here, so a workspace named in them has no effect
      // on where the order goes.
      const { workspace_id } = ownWorkspace({}, context);
      const plan = PLANS.find(({ plan_id }) => plan_id === requireText(params, 'plan_id'));
      if (!plan || !isOnSale(plan)) throw invalid('plan_id');
      const geo = readText(params, 'geo');
      if (geo !== undefined) requireRegion(geo);
      const return_url = readText(params, 'return_url');
      if (return_url !== undefined && !isLocalAddress(return_url)) throw invalid('return_url');
      // This is the last check. All of them throw before the order is stored, so a refused request
      // adds none.
      if (hasPlanOf(state, workspace_id)) throw refusal('already_subscribed');

      // One reading of the clock serves both times, so they differ by exactly PAYABLE_MS: an order
      // created at 12:00 can be paid until 12:30.
      const now = state.now();
      const pay_until = new Date(now + PAYABLE_MS).toISOString();
      // Optional fields are left out rather than set to undefined. A plan whose gift is missing or
      // 0 gets neither of the gift fields.
      const order: KeptOrder = {
        order_no: `T${randomBytes(8).toString('hex').toUpperCase()}`,
        kind: 'new',
        status: 'pending',
        plan_id: plan.plan_id,
        amount_cents: firstPriceOf(plan),
        ...(plan.gift_quota_usd && {
          gift_amount_usd: plan.gift_quota_usd,
          gift_status: 'pending',
        }),
        created_at: new Date(now).toISOString(),
        user_id: user.user_id,
        workspace_id,
        pay_until,
        ...(geo && { geo }),
        ...(return_url && { return_url }),
      };
      orders(state).set(order.order_no, order);
      return {
        order: shownOrder(order),
        pay_url: payment.orderPage(origin, order.order_no),
        pay_url_expires_at: pay_until,
      };
    },

    'billing.ListOrders'(params, { state, user }): ListOrdersResponse {
      book.settle();
      // The range includes `from` and excludes `to`, so two ranges that meet at a moment don't
      // both list an order made at that moment. A missing bound is open.
      const from = readTime(params, 'from') ?? -Infinity;
      const to = readTime(params, 'to') ?? Infinity;
      // A limit above 100 is cut to 100, but one below 1 is refused.
      const limit = Math.min(readInteger(params, 'limit') ?? MAX_PAGE, MAX_PAGE);
      if (limit < 1) throw invalid('limit');
      const all = [...orders(state).values()]
        .filter((order) => order.user_id === user.user_id)
        .filter((order) => timeOf(order) >= from && timeOf(order) < to)
        .toSorted((a, b) => timeOf(b) - timeOf(a));
      const cursor = readText(params, 'cursor');
      // The cursor is the number of the last order already shown. With A, B, C and a limit of 2,
      // the first page returns B as cursor; its index 1 gives start 2, so the next page is C.
      // Newer orders added in between don't shift this. An unknown cursor gives -1 + 1 = 0, the
      // first page again.
      const start = cursor ? all.findIndex(({ order_no }) => order_no === cursor) + 1 : 0;
      // As the limit is at least 1, this page has an order whenever more follow, which is what the
      // `!` on its last item below relies on.
      const page = all.slice(start, start + limit);
      return {
        orders: page.map(shownOrder),
        ...(start + limit < all.length && { next_cursor: page.at(-1)!.order_no }),
      };
    },

    'billing.CreatePortalSession'(params, context): PortalSession {
      const { workspace_id } = requireOnlinePaid(params, context);
      const return_url = readText(params, 'return_url');
      if (return_url !== undefined && !isLocalAddress(return_url)) throw invalid('return_url');
      return { url: payment.portalPage(context.origin, workspace_id, return_url) };
    },

    'billing.CancelAtPeriodEnd': (params, context) => setRenewal(params, context, false),
    'billing.ResumeSubscription': (params, context) => setRenewal(params, context, true),
  }) satisfies OperationHandlers;

/** A plan that doesn’t renew goes on until its end. */
function setRenewal(params: Params, context: CallContext, renews: boolean) {
  const { workspace_id, row } = requireOnlinePaid(params, context);
  // The two flags are opposites and are written together; `plus.state` below has to follow them,
  // or the row would contradict itself.
  const subscription = { ...row.subscription, auto_renew: renews, cancel_at_period_end: !renews };
  const plus = row.plus && { ...row.plus, state: renews ? 'active' : 'canceled_pending' };
  // A new row replaces the old one. A workspace without a plus doesn't get one here.
  subscriptions(context.state).set(workspace_id, { ...row, ...(plus && { plus }), subscription });
  return subscription;
}

function requireOnlinePaid(
  params: Params,
  context: CallContext,
): { workspace_id: string; row: Subscription } {
  const { workspace_id } = ownWorkspace({}, context);
  const row = subscriptionOf(context.state, workspace_id);
  const id = readText(params, 'subscription_id');
  // An empty or missing subscription_id means the workspace's current subscription. An id that
  // names another one is treated as if there were no subscription.
  if (!row.subscription || (id && id !== row.subscription.subscription_id)) {
    throw new ServiceError('NOT_FOUND');
  }
  if (row.subscription.payment_channel !== 'stripe') throw refusal('not_stripe_subscription');
  return { workspace_id, row };
}

/**
 * Returns only for a region that exists and has room. Both failures are LIMIT_EXCEEDED and differ
 * by limited_by alone.
 */
function requireRegion(geo: string): void {
  const region = REGIONS.find(({ geo_id }) => geo_id === geo);
  if (region && !region.soldOut) return;
  const limited_by = region ? 'geo_sold_out' : 'geo_no_target';
  throw new ServiceError('LIMIT_EXCEEDED', undefined, { limited_by });
}

function refusal(reason: string): ServiceError {
  return new ServiceError('CONFLICT', undefined, { reason });
}

const isOnSale = ({ status }: Plan): boolean => status === 'on_sale';
/**
 * An order without created_at gives NaN, which fails both comparisons in ListOrders, so such an
 * order isn't listed.
 */
const timeOf = ({ created_at = '' }: BillingOrder): number => Date.parse(created_at);

function readTime(params: Params, name: string): number | undefined {
  const text = readText(params, name);
  if (text === undefined) return undefined;
  const time = Date.parse(text);
  if (Number.isNaN(time)) throw invalid(name);
  return time;
}

/**
 * The fields to hide are named one by one, so a field added to KeptOrder reaches clients unless it
 * is also listed here.
 */
function shownOrder({
  user_id: _user,
  workspace_id: _workspace,
  geo: _geo,
  return_url: _returnUrl,
  pay_until: _payUntil,
  pay_at: _payAt,
  ready_at: _readyAt,
  ...order
}: KeptOrder): BillingOrder {
  return order;
}
