import type { TextPair } from '@qd/core/text.ts';
import type { ModelChoice, ModelChoiceSections } from '../choice.ts';
import { pickForSectionModel, sectionOfChoice } from '../lookups.ts';
import { isPlusPick, type NamedPick } from '../sourceNames.ts';

/** Whose models a tab of the model menu lists: the plan's, a subscription's or an own key's. */
export type ModelTab = 'plus' | 'sub' | 'key';

export const MODEL_SOURCE_TABS: readonly { id: ModelTab; label: TextPair }[] = [
  { id: 'plus', label: { zh: 'Plus', en: 'Plus' } },
  { id: 'sub', label: { zh: '订阅', en: 'Subscriptions' } },
  { id: 'key', label: { zh: 'BYOK', en: 'BYOK' } },
];

export function tabOfSource(pick: NamedPick, managedIds?: readonly string[]): ModelTab {
  if (pick.source === 'user_subscription') return 'sub';
  return isPlusPick(pick, managedIds) ? 'plus' : 'key';
}

/** The tab that holds what is chosen, or what runs when nothing is. */
export function tabOfChoice(all: ModelChoiceSections, choice: ModelChoice): ModelTab {
  if (!all.fromChoices) return 'plus';
  const { sections, managed } = all;
  const { source, ref, model } = choice;
  const isAnyKey = source === 'user_api_key' && !ref;
  if (source && !isAnyKey) return tabOfSource({ source, ref }, managed);

  const section = model
    ? sections[sectionOfChoice(all, { model, source })]
    : (sections.find((candidate) => candidate.source === source) ??
      sections.find(({ isDefault }) => isDefault) ??
      sections[0]);
  const pick = section && pickForSectionModel(section, model);
  return pick ? tabOfSource(pick, managed) : 'plus';
}
