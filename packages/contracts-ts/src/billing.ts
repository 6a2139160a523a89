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
}
