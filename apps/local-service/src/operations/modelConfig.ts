import type { Balance } from '@qd/contracts/models.ts';
import { MODELS } from '../modelCatalog.ts';
import { modelChoicesOf, modelConfigOf, modelConfigs } from '../modelChoices.ts';
import { ServiceError, type OperationHandlers } from '../operation.ts';
import { readFlag, readText, requireText } from '../params.ts';
import { defineTable } from '../state.ts';

/** By user. */
export const balances = defineTable<Balance>('balances');

/** The user's model sources and what each of them offers. */
export const modelConfigHandlers: OperationHandlers = {
  'account.GetModelConfig': (_params, context) => modelConfigOf(context),

  'account.SetAutoSourceFallback'(params, context) {
    const auto_source_fallback = readFlag(params, 'enabled') ?? false;
    const config = { ...modelConfigOf(context), auto_source_fallback };
    modelConfigs(context.state).set(context.user.user_id, config);
    return config;
  },

  'account.GetBalance'(_params, { state, user }) {
    const balance = balances(state).get(user.user_id);
    if (!balance) throw new ServiceError('NOT_FOUND');
    return balance;
  },

  'catalog.ListModelChoices': (params, context) =>
    modelChoicesOf(context, requireText(params, 'harness')),

  /** All of a source's models; without a source, the whole catalog. */
  'catalog.ListModels'(params, context) {
    const source = readText(params, 'credential_source');
    const { groups = [] } = modelChoicesOf(context, readText(params, 'harness') ?? 'claude_code');
    const offered = new Set(
      groups
        .filter((group) => group.source === source)
        .flatMap(({ models = [] }) => models.map(({ name }) => name)),
    );
    const isWanted = (name: string) => source === undefined || offered.has(name);
    const withRetired = readFlag(params, 'include_retired') ?? false;
    return {
      items: MODELS.filter(
        ({ name, status }) => isWanted(name) && (withRetired || status !== 'retired'),
      ),
    };
  },
};
