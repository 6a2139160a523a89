/** The kinds of model source, in the order in which the user meets them. */
export const CREDENTIAL_SOURCES = ['user_subscription', 'user_api_key', 'gateway_issued'] as const;
export type CredentialSource = (typeof CREDENTIAL_SOURCES)[number];

/** The user's model sources. */
export interface ModelConfig {
  /** The source of new sessions: a subscription, an own key, or the account's balance. */
  active_source?: 'subscription' | 'byok' | 'tolvenar';
  subscriptions?: SubscriptionAccount[];
  /** Subscription providers that the user may still connect. */
  available_providers?: string[];
  /** When absent, subscriptions are open as long as a provider is available. */
  subscriptions_open?: boolean;
  byoks?: ByokConfig[];
  /** Sent by older services in place of `byoks`. */
  byok?: ByokConfig;
  platform?: { models?: string[]; models_customized?: boolean; assistant_model?: string };
  /** False where the balance is no model source; absent means true. */
  tolvenar_source_enabled?: boolean;
  subkey?: unknown;
  fallback_to_managed?: boolean;
  byok_fallback_to_platform?: boolean;
  /** Present, true or false, only where the service falls back by itself. */
  auto_source_fallback?: boolean;
}

export interface SubscriptionAccount {
  account_id: string;
  name?: string;
  provider: string;
  state: 'active' | 'needs_reauth' | (string & {});
  disconnecting?: boolean;
  /** `manual` when the user signed in from a terminal. */
  login_origin?: string;
  is_default?: boolean;
  last_error?: string;
  assistant_model?: string;
  plan_label?: string;
  account_hint?: string;
}

/** An API key of the user, or the managed key of the paid plan. */
export interface ByokConfig {
  /** Missing on keys of older services. */
  byok_id?: string;
  credential_ref?: string;
  label?: string;
  base_url?: string;
  /** The cloud server can't reach the address. */
  base_url_private?: boolean;
  masked_key?: string;
  models?: string[];
  /** The first model; in older records the only one. */
  model?: string;
  assistant_model?: string;
  vendor?: string;
  managed_by?: 'system' | (string & {});
  availability?: 'included' | 'requires_plus' | (string & {});
  models_customized?: boolean;
  /** The managed key offers all of its models, since the plan changed. */
  models_fallback?: boolean;
}

/** A model of the catalog. Where only its id is known, a record of `name` alone. */
export interface Model {
  name: string;
  model_id?: string;
  display_name?: string;
  vendor?: string;
  status?: 'available' | (string & {});
  tier?: 'recommended' | (string & {});
  recommended?: boolean;
  /** Lower comes first. */
  recommended_rank?: number;
  /** In tokens. */
  context_window?: number;
  supports_tools?: boolean;
  credential_sources?: CredentialSource[];
  subscription_access?: { provider: string }[];
  reasoning_efforts?: string[];
  default_effort?: string;
  ultracode_available?: boolean;
  ultracode_unavailable_cause?: string;
  choice_available?: boolean;
  choice_unavailable_cause?: string;
  input_price_per_mtok_usd?: number;
  output_price_per_mtok_usd?: number;
}

/** What an agent may run with: the answer of `catalog.ListModelChoices`. */
export interface ModelChoices {
  groups?: ModelChoiceGroup[];
  default_choice?: DefaultChoice;
  unavailable_subscriptions?: UnavailableSubscription[];
  /** The sources that take over, one after the other, when an allowance is used up. */
  fallback_order?: FallbackStep[];
}

export interface FallbackStep {
  credential_source: CredentialSource | (string & {});
  group: 'subscription' | 'byok' | (string & {});
  label?: string;
}

/** The models of one source. */
export interface ModelChoiceGroup {
  source: CredentialSource;
  provider?: string;
  source_ref?: string;
  label?: string;
  vendor?: string;
  plan_label?: string;
  account_hint?: string;
  is_default_source?: boolean;
  /** The key's own list was unreadable; these are models of the same vendor. */
  degraded?: boolean;
  models?: Model[];
  rate_windows?: RateWindow[];
}

/** How much of a subscription's allowance is used. */
export interface RateWindow {
  kind: 'five_hour' | 'seven_day' | 'seven_day_opus' | 'seven_day_sonnet' | (string & {});
  used_percent?: number;
  status?: 'rejected' | (string & {});
  resets_at?: string;
}

export interface DefaultChoice {
  harness?: string;
  model: string;
  credential_source: CredentialSource;
  subscription_provider?: string;
  source_ref?: string;
  reasoning_effort?: string;
  from_last_choice?: boolean;
}

export interface UnavailableSubscription {
  source_ref: string;
  provider: string;
  plan_label?: string;
  label?: string;
  cause: 'harness_unsupported' | 'plan_not_covered' | 'no_models' | (string & {});
}

/** An agent program that sessions can run. */
export interface HarnessManifest {
  harness: string;
  /** Only a `published` one is offered. */
  status: string;
  capabilities?: Record<string, unknown>;
}

export interface Balance {
  balance_usd?: number;
  /** The value may be out of date. */
  stale?: boolean;
  updated_at?: string;
}
