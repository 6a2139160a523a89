/*
 * Holds fixed model settings for sample accounts: a full configuration, a sparser older one, and
 * how much of their rate windows some accounts have used. Ids alone tie the parts together:
 * SAMPLE_USED_WINDOWS has account_id values from the subscriptions as its keys, so an account
 * renamed in one place has to be renamed in the other. Both configurations copy
 * USUAL_PLATFORM_MODELS into an array of their own, so adding to one list leaves the other and the
 * catalog's array as they were. The older configuration has no auto_source_fallback, and its
 * single key names one model instead of a list.
 */
import type { ModelConfig, RateWindow } from '@qd/contracts/models.ts';
import { USUAL_PLATFORM_MODELS } from '../../modelCatalog.ts';

/**
 * The sample user's model sources: accounts that work, one whose hours are used up, one to sign in
 * to again, and some that no agent can use; keys with and without a readable list of models.
 */
export const SAMPLE_MODEL_CONFIG: ModelConfig = {
  active_source: 'tolvenar',
  subscriptions: [
    {
      account_id: 'sa_personal',
      name: 'Personal',
      provider: 'claude',
      state: 'active',
      is_default: true,
      plan_label: 'Max',
      account_hint: 'lin@…',
    },
    {
      account_id: 'sa_studio',
      name: 'Studio',
      provider: 'claude',
      state: 'active',
      plan_label: 'Pro',
      account_hint: 'studio@…',
    },
    {
      account_id: 'sa_chatgpt',
      provider: 'chatgpt',
      state: 'active',
      plan_label: 'Pro',
      account_hint: 'lin@…',
    },
    {
      account_id: 'sa_work',
      name: 'Work',
      provider: 'chatgpt',
      state: 'needs_reauth',
      last_error: 'The sign-in was revoked on another device.',
      plan_label: 'Plus',
      account_hint: 'lin.mei@…',
    },
    {
      account_id: 'sa_copilot',
      provider: 'copilot',
      state: 'active',
      login_origin: 'manual',
      plan_label: 'Free',
      account_hint: 'lin-mei',
    },
    { account_id: 'sa_glm', provider: 'glm', state: 'active' },
    {
      account_id: 'sa_old_studio',
      name: 'Old studio',
      provider: 'claude',
      state: 'active',
      disconnecting: true,
    },
  ],
  available_providers: ['claude', 'chatgpt', 'copilot', 'glm', 'opencode'],
  byoks: [
    {
      byok_id: 'byok_plus',
      credential_ref: 'cred_plus',
      label: 'Plus',
      vendor: 'tolvenar',
      managed_by: 'system',
      availability: 'included',
      models: ['claude-haiku-5-5', 'gpt-5.5-mini'],
    },
    {
      byok_id: 'byok_openai',
      credential_ref: 'cred_openai',
      label: 'Team',
      vendor: 'openai',
      base_url: 'https://10.2.0.8/v1',
      base_url_private: true,
      masked_key: 'sk-…9f3a',
      models: ['gpt-6.1-luna', 'gpt-5.5-mini'],
    },
    {
      byok_id: 'byok_openai_old',
      credential_ref: 'cred_openai_old',
      label: 'Trial',
      vendor: 'openai',
      base_url: 'https://api.example.com/v1',
      masked_key: 'sk-…k2Qe',
    },
    {
      byok_id: 'byok_router',
      credential_ref: 'cred_router',
      label: 'Router',
      vendor: 'other',
      base_url: 'https://router.example.com/v1',
      masked_key: 'rt-…70c1',
      models: ['openai/gpt-6.1-sol', 'claude-sonnet-5-5', 'openai/gpt-oss'],
    },
  ],
  platform: { models: [...USUAL_PLATFORM_MODELS], models_customized: false },
  auto_source_fallback: false,
};

/** As older services tell it: no key comes with the plan, and no order of sources is kept. */
export const OLDER_MODEL_CONFIG: ModelConfig = {
  active_source: 'byok',
  subscriptions: [],
  available_providers: ['claude', 'chatgpt'],
  byoks: [
    {
      byok_id: 'byok_mia',
      base_url: 'https://api.openai.com/v1',
      masked_key: 'sk-…t4Rw',
      model: 'gpt-6.1-luna',
    },
  ],
  platform: { models: [...USUAL_PLATFORM_MODELS], models_customized: false },
  tolvenar_source_enabled: true,
};

/**
 * Rate windows by account_id. A fixed resets_at would sooner or later lie in the past, so the type
 * leaves it out, and whoever needs a whole RateWindow has to add it. sa_personal is the account
 * whose hours are used up: its five-hour window stands at 100 and is rejected, although its
 * subscription still says active and its seven-day window is only at 63. Accounts such as sa_work
 * and sa_glm have no entry, so a lookup for them gives undefined.
 */
export const SAMPLE_USED_WINDOWS: Record<string, Omit<RateWindow, 'resets_at'>[]> = {
  sa_personal: [
    { kind: 'five_hour', used_percent: 100, status: 'rejected' },
    { kind: 'seven_day', used_percent: 63 },
  ],
  sa_studio: [{ kind: 'five_hour', used_percent: 12 }],
  sa_chatgpt: [{ kind: 'seven_day', used_percent: 41 }],
};
