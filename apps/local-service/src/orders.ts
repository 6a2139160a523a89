import type { BillingOrder, Plan, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { environments, subscriptions, type Subscription } from './operations/workspace.ts';
import { diskOf, firstPriceOf, PLANS } from './plans.ts';
import { REGIONS } from './regions.ts';
import { defineTable, type ServiceState } from './state.ts';

/** An order with what the service alone knows of it. */
export interface KeptOrder extends BillingOrder {
  user_id: string;
  workspace_id: string;
  geo?: string;
  return_url?: string;
  /** How long it can be paid. */
  pay_until?: string;
  /** When the payment arrives. */
  pay_at?: string;
  /** When the cloud server is ready. */
  ready_at?: string;
}

export const orders = defineTable<KeptOrder>('orders');

const PERIOD_MS = 30 * 24 * 60 * 60_000;
const SETUP_MS = 8_000;
const ENDED_STATES: ReadonlySet<string> = new Set(['none', 'expired']);

export interface OrderBookOptions {
  state: ServiceState;
  /** A plan came into force: what waited for one goes on. */
  onPlanReady: () => void;
  /** The length of the cloud server's setup: 1 is lifelike, 0 leaves it out. */
  pace?: number;
}

/**
 * What becomes of orders with time:
 *
 *   pending ─ paid, at once or later → paid ─ the server is ready → the plan is active
 *        ├── closed by the user, or nobody paid in time → closed
 *        └── another order was paid meanwhile → closed, and nothing is charged
 */
export function createOrderBook({ state, onPlanReady, pace = 1 }: OrderBookOptions) {
  let timer: NodeJS.Timeout | undefined;

  /** Brings about what has become due. Everyone who looks at orders or plans calls it first. */
  function settle(): void {
    const isDue = (time: string | undefined) => Boolean(time && Date.parse(time) <= state.now());
    for (const order of orders(state).values()) {
      if (order.status === 'pending' && isDue(order.pay_at)) receivePayment(order);
      else if (order.status === 'pending' && !order.pay_at && isDue(order.pay_until)) {
        close(order, 'expired');
      }
    }
    for (const order of orders(state).values()) if (isDue(order.ready_at)) start(order);
    waitForNext();
  }

  function waitForNext(): void {
    const times = [...orders(state).values()].flatMap(
      ({ status, pay_at, ready_at }) => (status === 'pending' && pay_at) || ready_at || [],
    );
    clearTimeout(timer);
    if (times.length === 0) return;
    const nextMs = Math.min(...times.map((time) => Date.parse(time)));
    timer = setTimeout(settle, Math.max(nextMs - state.now(), 0) + 1).unref();
  }

  function change(order: KeptOrder, fields: Partial<KeptOrder>): KeptOrder {
    const changed = { ...order, ...fields };
    orders(state).set(order.order_no, changed);
    return changed;
  }

  const close = (order: KeptOrder, closed_reason: string) =>
    change(order, { status: 'closed', closed_reason, pay_at: undefined });

  function receivePayment(order: KeptOrder): void {
    if (hasPlanOf(state, order.workspace_id)) {
      close(order, 'already_subscribed');
      return;
    }
    const now = state.now();
    const plan = PLANS.find(({ plan_id }) => plan_id === order.plan_id);
    const ready_at = new Date(now + SETUP_MS * pace).toISOString();
    change(order, { status: 'paid', pay_at: undefined, ready_at });
    subscriptions(state).set(order.workspace_id, newSubscription(order, plan, now));

    const servers = environments(state);
    const server = servers.get(order.workspace_id);
    if (server?.state === 'running') return;
    const region = REGIONS.find(({ geo_id }) => geo_id === order.geo)?.region ?? plan?.region;
    const workspace = state.workspaces.get(order.workspace_id);
    if (workspace && region) state.workspaces.set(order.workspace_id, { ...workspace, region });
    servers.set(order.workspace_id, {
      state: 'provisioning',
      provision_phase: 'creating_instance',
      pending_operation: { kind: 'provision', started_at: new Date(now).toISOString() },
    });
  }

  function start(order: KeptOrder): void {
    change(order, { ready_at: undefined });
    const row = subscriptions(state).get(order.workspace_id);
    if (row?.plus?.state !== 'pending') return;
    const plus = { ...row.plus, state: 'active', runnable: true };
    subscriptions(state).set(order.workspace_id, { ...row, plus });
    if (environments(state).get(order.workspace_id)?.state !== 'running') {
      environments(state).set(order.workspace_id, {
        state: 'running',
        egress_ip: '203.0.113.57',
        vm_admin_state: 'on',
        storage: diskOf(order.plan_id, 4),
        vm_admin_reported_at: new Date(state.now()).toISOString(),
      });
    }
    onPlanReady();
  }

  return {
    settle,
    /** The user pays, now or after a while. */
    pay(order: KeptOrder, afterMs = 0): void {
      change(order, { pay_at: new Date(state.now() + afterMs).toISOString() });
      settle();
    },
    close,
    leave: () => clearTimeout(timer),
  };
}

export type OrderBook = ReturnType<typeof createOrderBook>;

/** Whether the workspace pays for a plan, so that another payment would be one too many. */
export function hasPlanOf(state: ServiceState, workspaceId: string): boolean {
  return !ENDED_STATES.has(subscriptionOf(state, workspaceId).plus?.state ?? 'none');
}

const NO_PLAN: Subscription = { plus: { state: 'none', runnable: false } };

export function subscriptionOf(state: ServiceState, workspaceId: string): Subscription {
  const row = subscriptions(state).get(workspaceId);
  // Tests take the plan away. One that was paid for since then is there all the same.
  const isTaken = state.settings.planMissing && row?.plus?.state !== 'pending';
  return isTaken ? NO_PLAN : (row ?? NO_PLAN);
}

function newSubscription(
  { order_no, workspace_id, geo, plan_id = '' }: KeptOrder,
  plan: Plan | undefined,
  nowMs: number,
): SubscriptionDetail {
  const current_period_end = new Date(nowMs + PERIOD_MS).toISOString();
  const hasIntro = plan?.intro_price_cents !== undefined && plan.test_price_cents === undefined;
  return {
    plus: { state: 'pending', runnable: false, plan_id, current_period_end },
    subscription: {
      subscription_id: `sub_${order_no}`,
      workspace_id,
      plan_id,
      status: 'active',
      payment_channel: 'stripe',
      auto_renew: true,
      cancel_at_period_end: false,
      current_period_end,
      expires_at: current_period_end,
      ...(geo && { geo }),
    },
    ...(plan?.test_price_cents && { test_price_cents: firstPriceOf(plan) }),
    ...(hasIntro && { intro_renewal_price_cents: plan.intro_renewal_price_cents }),
  };
}
