import type { SubscriptionState } from './common.ts';

/** What a workspace pays for: the answer of `billing.GetSubscription`. */
export interface SubscriptionDetail {
  /** Absent where the service knows no Plus plan. */
  plus?: PlusSummary;
  subscription?: Subscription;
  /** The plan that is paid for. */
  plan?: Plan;
  /** Present while the subscription is billed at a test price. */
  test_price_cents?: number;
  /** Each month's price after the first one. */
  intro_renewal_price_cents?: number;
  /** Where the cloud server stands, in words. */
  region_display?: string;
  /** Of the cloud server. */
  environment_state?: string;
}

export interface PlusSummary {
  state: SubscriptionState | (string & {});
  /** The cloud server may run tasks now. */
  runnable?: boolean;
  plan_id?: string;
  current_period_end?: string;
  /** How long the plan goes on after a renewal that wasn't paid. */
  grace_until?: string;
}

export interface Subscription {
  subscription_id?: string;
  workspace_id?: string;
  plan_id?: string;
  status?: 'active' | 'deleted' | (string & {});
  payment_channel?: 'stripe' | (string & {});
  auto_renew?: boolean;
  cancel_at_period_end?: boolean;
  current_period_end?: string;
  expires_at?: string;
  grace_until?: string;
  /** The region of the cloud server. */
  geo?: string;
}

/** A plan with its cloud server. Prices are for a month, in cents of `currency`. */
export interface Plan {
  plan_id: string;
  name?: string;
  status?: 'on_sale' | (string & {});
  os_family?: 'linux' | (string & {});
  size_tier?: string;
  /** Set when the plan is tied to one region. */
  region?: string;
  /** The buyer picks the region. Absent: yes, unless `region` is set. */
  geo_selectable?: boolean;
  vcpu?: number;
  memory_gib?: number;
  disk_gib?: number;
  traffic_gb_per_month?: number;
  public_ip?: boolean;
  os_image_label?: string;
  /** Shown where the numbers are missing. */
  spec_summary?: string;
  price_cents?: number;
  currency?: string;
  intro_price_cents?: number;
  intro_renewal_price_cents?: number;
  test_price_cents?: number;
  /** Credit that each subscription and renewal brings. */
  gift_quota_usd?: number;
  included_model_plan?: { label?: string; subtitle?: string; vendors?: string[] };
  /** How long one payment lasts. */
  period_days?: number;
}

/** The answer of `billing.ListPlans`. */
export interface ListPlansResponse {
  plans?: Plan[];
  /** One test price for all plans, where none has its own. */
  test_price_cents?: number | null;
  /** When present: whether this user gets test prices plan by plan. */
  test_price_listed?: boolean | null;
}

export interface CreateOrderRequest {
  plan_id: string;
  kind: 'new';
  /** The region of the cloud server, for plans that leave it open. */
  geo?: string;
  /** Where the payment page leads back to. */
  return_url?: string;
  /** The same key gets the same order. */
  idempotency_key: string;
}

export interface CreateOrderResponse {
  order: BillingOrder;
  pay_url: string;
  pay_url_expires_at?: string;
}

/** One order. Money is in US cents, credit in US dollars. */
export interface BillingOrder {
  order_no: string;
  kind?: 'new' | 'renew' | 'auto_renew' | 'complimentary' | (string & {});
  status?: 'pending' | 'paid' | 'closed' | 'refunded' | (string & {});
  closed_reason?: 'canceled_by_user' | (string & {});
  amount_cents?: number;
  /** Credit that comes with the order. */
  gift_amount_usd?: number;
  gift_status?: 'granted' | 'failed' | 'pending' | 'manual_review' | (string & {});
  plan_id?: string;
  created_at?: string;
}

/** A page of `billing.ListOrders`, the newest order first. */
export interface ListOrdersResponse {
  orders?: BillingOrder[];
  /** Empty or absent at the end. */
  next_cursor?: string;
}

/** The answer of `billing.CreatePortalSession`: where payments are managed. */
export interface PortalSession {
  url: string;
}
