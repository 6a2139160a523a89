/*
 * Works out which model background work runs on, from the caller's model configuration.
 * assistantModelsOf lists the usable sources in a fixed order: active subscriptions, then the
 * user's own keys, then the gateway. systemTasksOf searches that same list from the start for each
 * task, so its order is also the order of preference. Nothing is stored; both operations compute
 * their answer on each call.
 */
import type { ModelConfig } from '@qd/contracts/models.ts';
import type {
  AssistantModelItem,
  AssistantModels,
  SystemTaskModel,
  SystemTaskModels,
} from '@qd/contracts/modelSources.ts';
import { MODELS } from '../modelCatalog.ts';
import { modelConfigOf, subscriptionModels } from '../modelChoices.ts';
import type { OperationHandlers, Owner } from '../operation.ts';

/** What background work runs on: for each source, and for each of the service's own tasks. */
export const assistantModelHandlers = {
  'assistant.GetAssistantModels': (_params, context): AssistantModels => ({
    items: assistantModelsOf(modelConfigOf(context)),
  }),

  'assistant.GetSystemTaskModels': (_params, context): SystemTaskModels => ({
    items: systemTasksOf(context),
  }),
} satisfies OperationHandlers;

function assistantModelsOf(config: ModelConfig): AssistantModelItem[] {
  const { subscriptions = [], byoks = [], platform, tolvenar_source_enabled } = config;
  return [
    ...subscriptions
      .filter(({ state, disconnecting }) => state === 'active' && !disconnecting)
      .map((account) =>
        itemOf(
          {
            credential_source: 'user_subscription',
            source_ref: account.account_id,
            subscription_provider: account.provider,
          },
          account.assistant_model,
          subscriptionModels(account).map(({ name }) => name),
        ),
      ),
    ...byoks.map((key) =>
      itemOf(
        { credential_source: 'user_api_key', source_ref: key.byok_id },
        key.assistant_model,
        key.models ?? (key.model ? [key.model] : []),
      ),
    ),
    ...(tolvenar_source_enabled === false
      ? []
      : [
          itemOf(
            { credential_source: 'gateway_issued' },
            platform?.assistant_model,
            platform?.models?.length ? platform.models : MODELS.map(({ name }) => name),
          ),
        ]),
  ];
}

function itemOf(
  source: Omit<AssistantModelItem, 'auto'>,
  configured: string | undefined,
  candidates: string[],
): AssistantModelItem {
  // An empty configured name counts as none: `auto` is then true and the cheapest candidate takes
  // its place. With no candidates either, effective_model is undefined, and systemTasksOf passes
  // over the source.
  return {
    ...source,
    auto: !configured,
    ...(configured && { configured_model: configured }),
    effective_model: configured || cheapestOf(candidates),
    candidates,
  };
}

function cheapestOf(names: readonly string[]): string | undefined {
  // A catalogue model matches by the end of the name, so a prefix doesn't matter: 'x/m' gets the
  // price of 'm'. Names without a match or a price count as Infinity and sort behind those with
  // one.
  const priceOf = (name: string) =>
    MODELS.find((model) => name.endsWith(model.name))?.input_price_per_mtok_usd ?? Infinity;
  // toSorted works on a copy, which leaves the order of the candidates as clients see it. At equal
  // prices the earlier name wins.
  return names.toSorted((a, b) => priceOf(a) - priceOf(b))[0];
}

const SOURCES = {
  user_subscription: 'subscription',
  user_api_key: 'byok',
  gateway_issued: 'system_default',
} as const;

/**
 * Each entry is spread into the result as it stands, so 'session_title' goes out without a
 * reasoning_effort.
 */
const TASKS = [
  { purpose: 'assistant', reasoning_effort: 'low' },
  { purpose: 'system_repair', reasoning_effort: 'medium' },
  { purpose: 'session_title' },
];

/** Each takes the first source that has a model. Chats are named where no subscription reaches. */
function systemTasksOf(owner: Owner): SystemTaskModel[] {
  const sources = assistantModelsOf(modelConfigOf(owner));
  return TASKS.flatMap((task) => {
    const source = sources.find(
      ({ credential_source, effective_model }) =>
        effective_model !== undefined &&
        (task.purpose !== 'session_title' || credential_source !== 'user_subscription'),
    );
    // A task that no source can serve is left out of the list instead of appearing without a
    // model.
    if (!source?.effective_model) return [];
    const { credential_source, source_ref, subscription_provider, effective_model } = source;
    return {
      ...task,
      model: effective_model,
      effective_source: SOURCES[credential_source as keyof typeof SOURCES],
      source_ref,
      subscription_provider,
    };
  });
}
