/*
 * Answers calls about a user's model sources, balance and catalog. Settings are read with
 * `modelConfigOf` and written with `changeModelConfig`, while balances and quotas have tables of
 * their own, keyed by user id. Calls that concern the balance as a source pass
 * `requireBalanceSource` first, so a refused user's settings stay untouched. The catalog is listed
 * from fixed models, narrowed by source and, with a harness, by what the user's sources offer.
 */
import {
  CREDENTIAL_SOURCES,
  type Balance,
  type Model,
  type ModelConfig,
} from '@qd/contracts/models.ts';
import type { ManagedQuota } from '@qd/contracts/modelSources.ts';
import { MODELS, PROVIDERS, USUAL_PLATFORM_MODELS } from '../modelCatalog.ts';
import { changeModelConfig, modelChoicesOf, modelConfigOf } from '../modelChoices.ts';
import { ServiceError, type OperationHandlers, type Owner } from '../operation.ts';
import { readFlag, readText, requireText } from '../params.ts';
import { defineTable } from '../state.ts';
import { readModels } from './modelKeys.ts';
import { hasPlan } from './workspace.ts';

/** By user. */
export const balances = defineTable<Balance>('balances');

/** What differs from a quota that isn't used up, by user. */
export const managedQuotas = defineTable<Partial<ManagedQuota>>('managedQuotas');

/** The user's model sources and what each of them offers. */
export const modelConfigHandlers = {
  'account.GetModelConfig': (_params, context) => modelConfigOf(context),

  'account.SetAutoSourceFallback': (params, context) =>
    changeModelConfig(context, { auto_source_fallback: readFlag(params, 'enabled') ?? false }),

  'account.SetManagedFallback': (params, context) =>
    changeModelConfig(context, { fallback_to_managed: readFlag(params, 'enabled') ?? false }),

  'account.SetByokFallback'(params, context) {
    requireBalanceSource(context);
    // A call without the flag switches the fallback off.
    const byok_fallback_to_platform = readFlag(params, 'enabled') ?? false;
    return changeModelConfig(context, { byok_fallback_to_platform });
  },

  /** Which of the platform's models are offered, and which of them does background work. */
  'account.UpdatePlatformModels'(params, context) {
    const { platform } = requireBalanceSource(context);
    const assistant_model = readText(params, 'assistant_model');
    const isReset = readFlag(params, 'reset_models') === true;
    // Only a missing list leaves the models alone. Any other value has to pass `readModels`, even
    // when a reset then replaces it.
    const models = params.models === undefined ? undefined : readModels(params);
    // Later spreads win, so a call with both a list and `reset_models` ends with the usual models
    // and `models_customized` false. An empty `assistant_model` clears the choice, and a missing
    // one keeps it.
    return changeModelConfig(context, {
      platform: {
        ...platform,
        ...(assistant_model !== undefined && { assistant_model: assistant_model || undefined }),
        ...(models && { models, models_customized: true }),
        ...(isReset && { models: [...USUAL_PLATFORM_MODELS], models_customized: false }),
      },
    });
  },

  /** What the balance is used with. Nothing here needs the key itself. */
  'account.IssueSubKey'(_params, context) {
    requireBalanceSource(context);
    // The ref follows from the user id, so issuing again gives the same one: user `u1` gets
    // `cred_u1`.
    const credential_ref = `cred_${context.user.user_id}`;
    changeModelConfig(context, { subkey: { credential_ref } });
    return { credential_ref };
  },

  'modelquota.GetManagedQuota'(_params, context): ManagedQuota {
    // The quota belongs to the key that the system manages. Without such a key `byok_id` is
    // undefined, which counts as having no plan.
    const { byok_id } =
      modelConfigOf(context).byoks?.find(({ managed_by }) => managed_by === 'system') ?? {};
    if (!byok_id || !hasPlan(context)) return { enabled: true, state: 'off', status: 'no_plan' };
    const quota = managedQuotas(context.state).get(context.user.user_id);
    // The stored row comes last, so it can override the state `ok`. Without a row nothing is
    // added.
    return { enabled: true, state: 'ok', byok_id, ...quota };
  },

  'account.GetBalance'(_params, { state, user }) {
    const balance = balances(state).get(user.user_id);
    if (!balance) throw new ServiceError('NOT_FOUND');
    return balance;
  },

  'catalog.ListModelChoices': (params, context) =>
    modelChoicesOf(context, requireText(params, 'harness')),

  /**
   * The whole catalog, or what a kind of source can run: for an agent, as far as the user has such
   * sources.
   */
  'catalog.ListModels'(params, context) {
    const source = readText(params, 'credential_source');
    const harness = readText(params, 'harness');
    // Without a harness there are no groups, and the filter below goes by the catalog instead.
    const { groups = [] } = harness ? modelChoicesOf(context, harness) : {};
    // Several groups can share a source, such as two subscription accounts, so their names are
    // merged.
    const offered = new Set(
      groups
        .filter((group) => group.source === source)
        .flatMap(({ models = [] }) => models.map(({ name }) => name)),
    );
    const withRetired = readFlag(params, 'include_retired') ?? false;
    // A harness narrows the list only together with a source. With neither, the result is the
    // catalog without its retired models.
    return {
      items: MODELS.map(withSources).filter(
        ({ name, status, credential_sources }) =>
          (withRetired || status !== 'retired') &&
          (source === undefined ||
            (harness ? offered.has(name) : credential_sources.some((one) => one === source))),
      ),
    };
  },
} satisfies OperationHandlers;

/**
 * Works from the catalog alone, whatever the user has. A provider fits when it lists the model's
 * vendor, and a model that no provider fits loses `user_subscription` from its sources while
 * keeping the others.
 */
function withSources(model: Model) {
  const subscription_access = Object.keys(PROVIDERS)
    .filter((provider) => PROVIDERS[provider]?.vendors.includes(model.vendor ?? ''))
    .map((provider) => ({ provider }));
  const credential_sources = CREDENTIAL_SOURCES.filter(
    (source) => source !== 'user_subscription' || subscription_access.length > 0,
  );
  return { ...model, credential_sources, subscription_access };
}

/** Some accounts can't run models on their balance. */
function requireBalanceSource(owner: Owner): ModelConfig {
  const config = modelConfigOf(owner);
  // Only an explicit false closes the balance, so a config without the field is let through. The
  // config is returned so that a caller can build on it.
  if (config.tolvenar_source_enabled !== false) return config;
  throw new ServiceError('FORBIDDEN', undefined, { reason: 'tolvenar_source_disabled' });
}
