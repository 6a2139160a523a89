import type { SubscriptionState } from './common.ts';

/** The signed-in user: the answer of `account.GetMe`. */
export interface User {
  user_id: string;
  display_name?: string;
  email?: string;
  /** How the user can sign in, such as `google`. */
  login_methods?: string[];
}

/** What a user's projects and sessions belong to. */
export interface Workspace {
  workspace_id: string;
  name?: string;
  region?: string;
}

/** A workspace's cloud server. */
export interface Environment {
  state: EnvironmentState;
  /** What the service is doing with it. */
  pending_operation?: { kind: 'provision' | 'resume' | 'replace' | (string & {}) };
  provision_phase?: 'creating_instance' | 'initializing' | (string & {});
  failure_reason?: string;
  /** What its agents can do, as it reports them. */
  harness_capabilities?: unknown;
}

export type EnvironmentState =
  | 'running'
  | 'provisioning'
  | 'replacing'
  | 'retained'
  | 'failed'
  | 'deleted'
  | (string & {});

/** What a workspace pays for: the answer of `billing.GetSubscription`. */
export interface SubscriptionDetail {
  /** Absent where the service knows no Plus plan. */
  plus?: PlusSummary;
  subscription?: { status?: 'active' | 'deleted' | (string & {}) };
}

export interface PlusSummary {
  state: SubscriptionState | (string & {});
  /** The cloud server may run tasks now. */
  runnable?: boolean;
  plan_id?: string;
}

/** Where cloud servers can run: the answer of `lifecycle.ListGeos`. */
export interface ListGeosResponse {
  geos: Geo[];
  default_geo?: string;
}

export interface Geo {
  geo_id: string;
  name?: string;
  city?: string;
  /** Two letters. */
  country_code?: string;
  /** False while it can't be bought. `reason` tells why. */
  available?: boolean;
  reason?: string;
  /** An address to measure the latency against. */
  probe_url?: string;
}
