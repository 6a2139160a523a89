import type { Model, ModelConfig } from '@qd/contracts/models.ts';
import type { SystemTaskModel } from '@qd/contracts/modelSources.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Translate } from '#kit/text/useT.ts';
import { effortLevels, providerName, subscriptionName } from '#models/model-choice/index.ts';
import { isSameAccount } from '../assistant-model/index.ts';
import { byokKeyLabel, isManagedByok, listByoks } from '../providers/index.ts';
import { systemTaskSourceTexts, systemTaskTexts as texts } from './systemTaskTexts.ts';

/** What is known besides the task itself. Both arrive later. */
export interface SystemTaskFacts {
  config?: ModelConfig;
  info?: ReadonlyMap<string, Model>;
}

/** The model of a task, what pays for it, and how hard it thinks. */
export function systemTaskLine(
  item: SystemTaskModel,
  { config, info }: SystemTaskFacts,
  t: Translate,
): string {
  const { model, reasoning_effort } = item;
  const effort = lookUp(effortLevels, reasoning_effort);
  return [
    info?.get(model)?.display_name || model,
    sourceText(item, config, t),
    reasoning_effort && t(texts.effort, { v: effort ? t(effort.label) : reasoning_effort }),
  ]
    .filter(Boolean)
    .join(' · ');
}

function sourceText(item: SystemTaskModel, config: ModelConfig | undefined, t: Translate): string {
  const { effective_source: source, source_ref: ref = '', subscription_provider: provider } = item;
  const label = lookUp(systemTaskSourceTexts, source);
  const src = label ? t(label) : source;

  if (source === 'subscription' && provider) {
    const account = config?.subscriptions?.find(({ account_id }) => isSameAccount(ref, account_id));
    const name = account ? subscriptionName(account) : providerName(provider);
    return t(texts.namedSource, { src, name });
  }
  const key =
    source === 'byok' && config && listByoks(config).find(({ byok_id }) => byok_id === ref);
  if (!key) return src;
  return isManagedByok(key) ? 'Plus' : t(texts.namedSource, { src, name: byokKeyLabel(key, t) });
}
