import type { Model, ModelConfig } from '@qd/contracts/models.ts';
import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import type { Services } from '#app/services/services.ts';
import { cachedModelInfo, harnessOfSubscriptionProvider, modelRecord } from '../modelInfo.ts';
import { keyModels } from '../providers/index.ts';
import type { ModelSourceRef } from '../source.ts';
import {
  assistantModelView,
  findAssistantModelItem,
  heldAssistantView,
  isSameAccount,
  type AssistantModelView,
} from './assistantView.ts';

type Call = Services['call'];

/** The service's reason when the balance is no model source of this account. */
const PLATFORM_SOURCE_DISABLED = 'tolvenar_source_disabled';

export function isPlatformSourceDisabled(error: unknown): boolean {
  return isApiErrorCode(error, 'FORBIDDEN') && refusalReason(error) === PLATFORM_SOURCE_DISABLED;
}

/** Never fails: without the service's word, the source's own record counts. */
export async function loadAssistantModel(
  call: Call,
  source: ModelSourceRef,
): Promise<AssistantModelView> {
  const [info, items] = await Promise.all([
    cachedModelInfo(call),
    call('assistant.GetAssistantModels', {}).then(
      (answer) => answer.items,
      () => [],
    ),
  ]);
  const item = findAssistantModelItem(items, source);
  return item ? assistantModelView(item, source, info) : heldAssistantView(source, info);
}

/** What a source could run, found out without the service's list of background models. */
export async function assistantModelCandidates(
  call: Call,
  source: ModelSourceRef,
): Promise<readonly Model[]> {
  if (source.kind === 'subscription') return choicesOfSubscription(call, source);
  const names = source.kind === 'platform' ? source.models : await modelsOfKey(call, source.key);
  const info = await cachedModelInfo(call);
  return names.map((name) => modelRecord(info, name));
}

async function choicesOfSubscription(
  call: Call,
  { provider, accountId }: Extract<ModelSourceRef, { kind: 'subscription' }>,
): Promise<readonly Model[]> {
  const harness = await harnessOfSubscriptionProvider(call, provider);
  const { groups = [] } = await call('catalog.ListModelChoices', { harness });
  const own = groups.filter(
    (group) => group.source === 'user_subscription' && group.provider === provider,
  );
  const group =
    own.find(({ source_ref }) => accountId && isSameAccount(source_ref, accountId)) ??
    own.find(({ source_ref }) => !source_ref) ??
    own[0];
  return group?.models ?? [];
}

async function modelsOfKey(
  call: Call,
  key: Extract<ModelSourceRef, { kind: 'byok' }>['key'],
): Promise<readonly string[]> {
  const names = new Set([...keyModels(key), ...(key.model ? [key.model] : [])]);
  if (names.size > 0) return [...names];
  const { base_url = '', byok_id = '' } = key;
  const { models } = await call('account.ListByokVendorModels', {
    base_url,
    byok_id,
  });
  return models;
}

/** Gives the new configuration where the service answers with it. */
export async function saveAssistantModel(
  call: Call,
  source: ModelSourceRef,
  model: string,
): Promise<ModelConfig | undefined> {
  switch (source.kind) {
    case 'subscription': {
      const { accountId = '' } = source;
      return call('account.SetSubscriptionAssistantModel', {
        account_id: accountId,
        model,
      });
    }
    case 'platform':
      return call('account.UpdatePlatformModels', { assistant_model: model });
    case 'byok':
      await call('account.UpdateByok', {
        byok_id: source.key.byok_id ?? '',
        assistant_model: model,
      });
      return undefined;
  }
}
