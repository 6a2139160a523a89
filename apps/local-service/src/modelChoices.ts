/*
 * Works out which models a user can run an agent on, and checks a wanted choice against that. The
 * stored config gives the subscriptions and keys; each usable one becomes a group with its models,
 * and the platform's group comes last. The default choice and the fallback order are then read off
 * the finished groups, so both depend on the order in which these were added. `requireChoice`
 * builds the same groups again for each check, so what is accepted can't differ from what
 * `modelChoicesOf` would offer at that moment.
 */
import type {
  ByokConfig,
  FallbackStep,
  Model,
  ModelChoiceGroup,
  ModelChoices,
  ModelConfig,
  RateWindow,
  SubscriptionAccount,
  UnavailableSubscription,
} from '@qd/contracts/models.ts';
import {
  MODELS,
  PLAN_MODELS,
  PLANS_WITHOUT_AGENTS,
  PROVIDERS,
  USUAL_PLATFORM_MODELS,
  WITHOUT_RESPONSES,
} from './modelCatalog.ts';
import { ServiceError, type Owner } from './operation.ts';
import { hasPlan } from './operations/workspace.ts';
import { defineTable } from './state.ts';

/** By user. Whoever has none has the platform's models alone. */
export const modelConfigs = defineTable<ModelConfig>('modelConfigs');

/** How much of a subscription is used, by account. When a window ends follows from the clock. */
export const usedWindows = defineTable<Omit<RateWindow, 'resets_at'>[]>('usedWindows');

const HOUR_MS = 60 * 60_000;
/**
 * A kind that isn't listed here counts as a week, see `rateWindowsOf`.
 */
const WINDOW_MS: Partial<Record<RateWindow['kind'], number>> = { five_hour: 5 * HOUR_MS };
const WEEK_MS = 7 * 24 * HOUR_MS;

/** The vendors whose keys an agent takes; the others take them all. */
const KEY_VENDORS: Partial<Record<string, readonly string[]>> = {
  claude_code: ['anthropic', 'tolvenar', 'other'],
  codex: ['openai', 'tolvenar', 'other'],
  deepseek_dsh: ['deepseek', 'tolvenar'],
};

/** Every change answers with the whole record. */
export function changeModelConfig(owner: Owner, fields: Partial<ModelConfig>): ModelConfig {
  // The merge is shallow: a given `platform` or `byoks` replaces the old one as a whole, and a
  // field that is present but `undefined` overwrites what was kept.
  const config = { ...modelConfigOf(owner), ...fields };
  modelConfigs(owner.state).set(owner.user.user_id, config);
  return config;
}

/**
 * Reading stores nothing: the default is built anew on each call until `changeModelConfig` keeps a
 * record. The usual models are copied into it, so that a change to a config can't reach the shared
 * list.
 */
export function modelConfigOf({ state, user }: Owner): ModelConfig {
  const config = modelConfigs(state).get(user.user_id);
  return (
    config ?? {
      active_source: 'tolvenar',
      subscriptions: [],
      available_providers: Object.keys(PROVIDERS),
      byoks: [],
      platform: { models: [...USUAL_PLATFORM_MODELS], models_customized: false },
      auto_source_fallback: false,
    }
  );
}

/** The sources that an agent can run on, each with its models, and why others can't be used. */
export function modelChoicesOf(owner: Owner, harness: string): ModelChoices {
  const { subscriptions = [], byoks = [], active_source } = modelConfigOf(owner);
  const groups: ModelChoiceGroup[] = [];
  const unavailable_subscriptions: UnavailableSubscription[] = [];

  for (const account of subscriptions) {
    // Such an account shows up nowhere, not even among the unavailable ones; those are for active
    // accounts that don't suit the agent or the plan.
    if (account.state !== 'active' || account.disconnecting) continue;
    const { account_id: source_ref, provider, plan_label, name: label, account_hint } = account;
    const cause = subscriptionBlock(account, harness);
    if (cause) {
      unavailable_subscriptions.push({ source_ref, provider, plan_label, label, cause });
      continue;
    }
    // A default account that was blocked above never gets here, so the default then passes to the
    // platform's group below.
    groups.push({
      source: 'user_subscription',
      source_ref,
      provider,
      label,
      plan_label,
      account_hint,
      is_default_source: active_source === 'subscription' && account.is_default === true,
      models: subscriptionModels(account),
      rate_windows: rateWindowsOf(owner, source_ref),
    });
  }

  // A key that the system manages counts only while the user has a plan. A key without a vendor is
  // taken as `other`, and an agent without an entry in `KEY_VENDORS` takes any key: an `openai`
  // key is dropped for `claude_code` but kept for `pi`.
  const keys = byoks.filter(({ managed_by, vendor = 'other' }) => {
    const isPaid = managed_by !== 'system' || hasPlan(owner);
    return isPaid && (KEY_VENDORS[harness]?.includes(vendor) ?? true);
  });
  // The default is the first key that passed the filter, which needn't be the first one that the
  // user has.
  for (const key of keys) {
    groups.push({
      source: 'user_api_key',
      source_ref: key.byok_id,
      label: key.label,
      vendor: key.vendor,
      is_default_source: active_source === 'byok' && key === keys[0],
      degraded: key.models === undefined,
      models: keyModels(key),
    });
  }

  // Has to come after the other groups, as it becomes the default exactly when none of them is. It
  // is added in any case, so there is always one default source.
  groups.push({
    source: 'gateway_issued',
    label: 'Plus',
    is_default_source: !groups.some(({ is_default_source }) => is_default_source),
    models: platformModels(owner, harness),
  });
  return {
    groups,
    default_choice: defaultChoice(groups, harness),
    unavailable_subscriptions,
    fallback_order: fallbackOrder(
      groups,
      byoks.find(({ managed_by }) => managed_by === 'system')?.byok_id,
    ),
  };
}

/** The user's own sources first. The plan's key and the balance are one to them. */
function fallbackOrder(groups: readonly ModelChoiceGroup[], planKey?: string): FallbackStep[] {
  // The plan's key is left out because the closing platform step stands for it. A ChatGPT
  // subscription and one key of the user's own give the steps `subscription`, `byok`, `platform`.
  const own = groups
    .filter(({ source, source_ref }) => source !== 'gateway_issued' && source_ref !== planKey)
    .map(({ source, label, provider = '' }) => ({
      credential_source: source,
      group: source === 'user_subscription' ? 'subscription' : 'byok',
      label: label ?? PROVIDERS[provider]?.name,
    }));
  return [...own, { credential_source: 'gateway_issued', group: 'platform', label: 'Plus' }];
}

/**
 * The first cause that applies wins: a `Free` ChatGPT account asked for `claude_code` gives
 * `harness_unsupported`, and only with an agent that fits, such as `codex`, `plan_not_covered`. An
 * unknown provider has no agents and so ends at the first check.
 */
function subscriptionBlock(
  { provider, plan_label = '' }: SubscriptionAccount,
  harness: string,
): UnavailableSubscription['cause'] | undefined {
  const { harnesses = [], vendors = [] } = PROVIDERS[provider] ?? {};
  if (!(harnesses as readonly string[]).includes(harness)) return 'harness_unsupported';
  if (PLANS_WITHOUT_AGENTS.has(plan_label)) return 'plan_not_covered';
  return MODELS.some(({ vendor = '' }) => vendors.includes(vendor)) ? undefined : 'no_models';
}

/**
 * Retired models stay in the list, so `chatgpt` includes `gpt-5`; `isUsable` keeps them from being
 * picked.
 */
export function subscriptionModels({ provider }: SubscriptionAccount): Model[] {
  return MODELS.filter(({ vendor = '' }) => PROVIDERS[provider]?.vendors.includes(vendor));
}

/** Of a key whose list can't be read, the models of the same vendor. */
function keyModels({ models, vendor }: ByokConfig): Model[] {
  // Only a missing list leads here; an empty one gives no models. A key without a vendor matches
  // none.
  if (!models) return MODELS.filter((model) => model.vendor === vendor);
  // Names that the catalogue lacks stay pickable, as models of the vendor `other`.
  return models.map(
    (name) =>
      MODELS.find((model) => model.name === name) ?? { name, vendor: 'other', status: 'available' },
  );
}

function platformModels(owner: Owner, harness: string): Model[] {
  return MODELS.map((model) => {
    // The agent's limit is tested before the plan, because `isUsable` lets `plan_required`
    // through. In the other order, a model with both obstacles could be picked for an agent that
    // can't run it.
    const cause = WITHOUT_RESPONSES[harness]?.includes(model.name)
      ? 'gateway_responses_unsupported'
      : PLAN_MODELS.has(model.name) && !hasPlan(owner)
        ? 'plan_required'
        : undefined;
    // Marks a copy, since the catalogue's objects are shared by all users.
    return cause ? { ...model, choice_available: false, choice_unavailable_cause: cause } : model;
  });
}

function rateWindowsOf({ state }: Owner, accountId: string): RateWindow[] {
  return (usedWindows(state).get(accountId) ?? []).map((window) => {
    const lengthMs = WINDOW_MS[window.kind] ?? WEEK_MS;
    // Windows are counted from the Unix epoch, not from first use. With five hours (18,000,000 ms)
    // and a clock at 45,000,000, two windows are over and the third ends at 54,000,000. Exactly on
    // a boundary the next end is taken, so it always lies ahead.
    const endMs = (Math.floor(state.now() / lengthMs) + 1) * lengthMs;
    return { ...window, resets_at: new Date(endMs).toISOString() };
  });
}

function defaultChoice(
  groups: readonly ModelChoiceGroup[],
  harness: string,
): ModelChoices['default_choice'] {
  // Only the default source is searched; if it has no usable model, there is no default at all.
  // For a user with neither config nor plan this gives `claude-opus-5-5` from the platform, as
  // `plan_required` still counts as usable.
  const group = groups.find(({ is_default_source }) => is_default_source);
  const usable = group?.models?.filter(isUsable) ?? [];
  const model = usable.find(({ tier }) => tier === 'recommended') ?? usable[0];
  if (!group || !model) return undefined;
  return {
    harness,
    model: model.name,
    credential_source: group.source,
    subscription_provider: group.provider,
    source_ref: group.source_ref,
  };
}

/** A model that only needs a plan can be picked: what it is to do then waits for the plan. */
function isUsable({ status, choice_available, choice_unavailable_cause }: Model): boolean {
  return (
    status === 'available' &&
    (choice_available !== false || choice_unavailable_cause === 'plan_required')
  );
}

/** What a session is to run with. */
export interface WantedChoice {
  harness: string;
  /**
   * Left out, only the source is checked, and `requireChoice` answers `undefined`.
   */
  model?: string;
  source?: string;
  provider?: string;
  /** A subscription account or a key. */
  ref?: string;
}

/** The model as its source offers it. Fails for a source or a model that the user can't use. */
export function requireChoice(owner: Owner, wanted: WantedChoice): Model | undefined {
  const { harness, model, source, provider, ref } = wanted;
  const { groups = [] } = modelChoicesOf(owner, harness);
  // A wish that is left out is compared with the group's own value and so always fits. `source:
  // 'user_api_key'` alone keeps the groups of all usable keys.
  const offering = groups.filter(
    (group) =>
      (source ?? group.source) === group.source &&
      (provider ?? group.provider) === group.provider &&
      (ref ?? group.source_ref) === group.source_ref,
  );
  // Blocked subscriptions end here as well, since they have no group.
  if (offering.length === 0) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'source_unavailable' });
  }
  if (model === undefined) return undefined;

  // Several groups can offer the same name. The first usable one wins, in the order subscriptions,
  // keys, platform.
  const found = offering
    .flatMap(({ models = [] }) => models)
    .find((offered) => offered.name === model && isUsable(offered));
  if (found) return found;
  const reason = 'model_choice_unavailable';
  throw new ServiceError('INVALID_ARGUMENT', undefined, { reason, harness });
}
