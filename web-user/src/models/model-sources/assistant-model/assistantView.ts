import type { Model } from '@qd/contracts/models.ts';
import type { AssistantModelItem } from '@qd/contracts/modelSources.ts';
import { subscriptionAccountId } from '#models/model-choice/index.ts';
import { modelRecord } from '../modelInfo.ts';
import { keyModels } from '../providers/index.ts';
import type { ModelSourceRef } from '../source.ts';

// What a source does background work with, as the service tells it and as the screen shows it.

export type AssistantLabel =
  | { kind: 'set' | 'auto'; model: Model }
  /** The service picks by itself, and has nothing to pick from. */
  | { kind: 'noKeyModels' | 'noModels' }
  | { kind: 'unknown' };

export interface AssistantModelView {
  label: AssistantLabel;
  /** What may be chosen, where the service tells it. */
  candidates?: readonly Model[];
  defaultModel?: string;
}

/** What the service says of one source; of any account of the provider where none is named. */
export function findAssistantModelItem(
  items: readonly AssistantModelItem[],
  source: ModelSourceRef,
): AssistantModelItem | undefined {
  switch (source.kind) {
    case 'platform':
      return items.find((item) => item.credential_source === 'gateway_issued');
    case 'byok': {
      const { byok_id } = source.key;
      if (!byok_id) return undefined;
      return items.find(
        (item) => item.credential_source === 'user_api_key' && item.source_ref === byok_id,
      );
    }
    case 'subscription':
      return items.find(
        (item) =>
          item.credential_source === 'user_subscription' &&
          item.subscription_provider === source.provider &&
          (!source.accountId || isSameAccount(item.source_ref, source.accountId)),
      );
  }
}

/** Some answers leave out the beginning of an account's id. */
export function isSameAccount(sourceRef: string | undefined, accountId: string): boolean {
  return (
    Boolean(sourceRef) && subscriptionAccountId(sourceRef!) === subscriptionAccountId(accountId)
  );
}

export function assistantModelView(
  item: AssistantModelItem,
  source: ModelSourceRef,
  info: ReadonlyMap<string, Model>,
): AssistantModelView {
  const { auto, effective_model, configured_model, candidates = [] } = item;
  const hasDefault =
    source.kind === 'subscription' || (source.kind === 'byok' && keyModels(source.key).length > 0);
  const model = auto ? effective_model : source.current || configured_model || effective_model;
  return {
    label: labelOf(model ? modelRecord(info, model) : undefined, auto, source),
    candidates: candidates.map((name) => modelRecord(info, name)),
    defaultModel: (hasDefault && (auto ? effective_model : candidates[0])) || undefined,
  };
}

function labelOf(model: Model | undefined, auto: boolean, source: ModelSourceRef): AssistantLabel {
  if (model) return { kind: auto ? 'auto' : 'set', model };
  if (!auto) return { kind: 'unknown' };
  return { kind: source.kind === 'byok' ? 'noKeyModels' : 'noModels' };
}

/** What can be said without the service. */
export function heldAssistantView(
  { current }: ModelSourceRef,
  info: ReadonlyMap<string, Model> = new Map(),
): AssistantModelView {
  return {
    label: current ? { kind: 'set', model: modelRecord(info, current) } : { kind: 'unknown' },
  };
}
