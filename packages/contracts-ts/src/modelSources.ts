import type { CredentialSource } from './models.ts';

/** Adds an own key: the only time that the service is told one, beside a change of it. */
export interface PutByokRequest {
  api_key: string;
  base_url: string;
  models: readonly string[];
  /** The first of the models. */
  model?: string;
  label?: string;
  vendor?: string;
  assistant_model?: string;
}

/** Carries only the fields that change. An empty text clears a field. */
export interface UpdateByokRequest extends Partial<PutByokRequest> {
  byok_id: string;
  /** The managed key offers again what it does by itself. */
  reset_models?: boolean;
}

/** What the account's balance pays for. Carries only what changes. */
export interface UpdatePlatformModelsRequest {
  models?: readonly string[];
  /** Offers again what the service does by itself. */
  reset_models?: true;
  assistant_model?: string;
}

/** With a key that was just typed, or a stored one, which is sent to its own address alone. */
export interface ListByokVendorModelsRequest {
  base_url: string;
  api_key?: string;
  byok_id?: string;
}

export interface ListByokVendorModelsResponse {
  models: string[];
  recommended?: RecommendedModel[];
}

export interface RecommendedModel {
  model: string;
  /** Lower comes first. */
  recommended_rank: number;
}

/**
 * A sign-in to a subscription, on the user's cloud server.
 *
 *   starting → awaiting_user or awaiting_code → exchanging → succeeded
 *                └→ failed, expired, cancelled
 */
export interface SubscriptionLogin {
  login_id: string;
  status: SubscriptionLoginStatus;
  method?: 'browser' | 'device_code' | (string & {});
  verification_url?: string;
  /** To be typed on that page. */
  user_code?: string;
  expires_at?: string;
  error?: string;
  /** May be another account's, whose sign-in was under way already. */
  account_id?: string;
  name?: string;
}

export type SubscriptionLoginStatus =
  | 'starting'
  | 'awaiting_user'
  | 'awaiting_code'
  | 'exchanging'
  | 'succeeded'
  | 'failed'
  | 'expired'
  | 'cancelled'
  | (string & {});

export interface StartSubscriptionLoginRequest {
  provider: string;
  accept_terms: true;
  /** The account to sign in to again. */
  account_id?: string;
  new_account?: true;
  name?: string;
  method?: 'browser' | 'device_code';
}

/** What is left of the plan's own models. */
export interface ManagedQuota {
  /** Limits apply. */
  enabled: boolean;
  state?: 'ok' | 'limited' | (string & {});
  limited_window?: 'daily' | 'weekly' | 'monthly' | (string & {});
  resets_at?: string;
  status?: 'provisioning' | 'no_plan' | 'suspended' | 'error' | 'exhausted' | (string & {});
  /** The last known result. */
  stale?: boolean;
  byok_id?: string;
}

/** The answer of `assistant.GetAssistantModels`. */
export interface AssistantModels {
  items: AssistantModelItem[];
}

/** What a source runs background work with. */
export interface AssistantModelItem {
  credential_source: CredentialSource | (string & {});
  /** A key or a subscription account. */
  source_ref?: string;
  subscription_provider?: string;
  /** The service picks the model. */
  auto: boolean;
  effective_model?: string;
  configured_model?: string;
  candidates?: string[];
}

/** The answer of `assistant.GetSystemTaskModels`. */
export interface SystemTaskModels {
  items?: SystemTaskModel[];
}

export interface SystemTaskModel {
  purpose: 'assistant' | 'system_repair' | 'session_title' | (string & {});
  model: string;
  effective_source: 'user_override' | 'subscription' | 'byok' | 'system_default' | (string & {});
  source_ref?: string;
  subscription_provider?: string;
  reasoning_effort?: string;
}
