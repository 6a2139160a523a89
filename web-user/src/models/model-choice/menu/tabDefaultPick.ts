/*
 * Finds the model that stands for “Default model” in one tab of the menu. The service's default
 * comes first, but only in the tab it belongs to and while it is offered and usable. Otherwise the
 * tab's sources are searched in order, and the first that has a usable model wins.
 */
import type { Model } from '@qd/contracts/models.ts';
import type { ModelChoiceSections, SourcePick } from '../choice.ts';
import { choiceStillOffered, findChoiceModel, sectionPick } from '../lookups.ts';
import { modelUnavailability } from '../modelUnavailability.ts';
import { plusSections } from './plusModels.ts';
import { entryPick, sourceEntries } from './tabEntries.ts';
import { tabOfSource, type ModelTab } from './tabs.ts';

export interface PickedModel {
  model: Model;
  /** Unset for a model of the plain catalog. */
  pick?: SourcePick;
}

/** What “Default model” stands for in a tab. Nothing while the tab has no model that can be used. */
export function tabDefaultPick(tab: ModelTab, all: ModelChoiceSections): PickedModel | undefined {
  const suggested = serverDefaultInTab(tab, all);
  if (suggested) return suggested;

  // Without a hit the search goes on below, since keys that the platform manages belong to this
  // tab too.
  if (tab === 'plus') {
    for (const section of plusSections(all).sections) {
      const model = firstUsableModel(section.models);
      if (model) return { model, pick: sectionPick(section) };
    }
  }
  for (const entry of sourceEntries(all, tab)) {
    const model = firstUsableModel(entry.models);
    if (model) return { model, pick: entryPick(entry) };
  }
  return undefined;
}

function serverDefaultInTab(tab: ModelTab, all: ModelChoiceSections): PickedModel | undefined {
  if (!all.serverDefault) return undefined;
  const {
    model: name,
    credential_source: source,
    subscription_provider: provider,
    source_ref: ref,
  } = all.serverDefault;
  // Empty fields are left out rather than set to undefined.
  const pick: SourcePick = { source, ...(provider && { provider }), ...(ref && { ref }) };
  const choice = { model: name, ...pick };
  if (tabOfSource(pick, all.managed) !== tab || !choiceStillOffered(all, choice)) return undefined;
  const model = findChoiceModel(all, choice);
  return model && !modelUnavailability(model) ? { model, pick } : undefined;
}

function firstUsableModel(models: readonly Model[]): Model | undefined {
  // Among usable models a recommended one goes first, even if it stands later; a later source's
  // recommended model doesn't outrank an earlier source.
  const usable = models.filter((model) => !modelUnavailability(model));
  return usable.find(({ tier }) => tier === 'recommended') ?? usable[0];
}
