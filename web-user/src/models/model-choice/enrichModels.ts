import type { Model, ModelChoiceGroup } from '@qd/contracts/models.ts';
import { vendorTexts } from './sourceNames.ts';

// Of an own key's models often the id alone is known. Other sources may tell what they are called
// and who made them.

function needsEnrichment({ display_name, vendor }: Model): boolean {
  return !display_name || !isKnownVendor(vendor);
}

/** Whether a look at the platform's catalog would help. */
export function groupsNeedEnrichment(groups: readonly ModelChoiceGroup[]): boolean {
  return groups.some(({ models = [] }) => models.some(needsEnrichment));
}

/** Fills in missing names and vendors. A group that lacks nothing stays the same object. */
export function enrichModels(
  groups: readonly ModelChoiceGroup[],
  catalogModels: readonly Model[],
): readonly ModelChoiceGroup[] {
  if (!groupsNeedEnrichment(groups)) return groups;

  const byName = new Map<string, Model>();
  for (const model of [...groups.flatMap(({ models = [] }) => models), ...catalogModels]) {
    const known = byName.get(model.name);
    if (!known || (needsEnrichment(known) && !needsEnrichment(model))) {
      byName.set(model.name, model);
    }
  }

  return groups.map((group) => {
    const { models = [] } = group;
    if (!models.some(needsEnrichment)) return group;
    return {
      ...group,
      models: models.map((model) => (needsEnrichment(model) ? enrich(model, byName) : model)),
    };
  });
}

function enrich(model: Model, byName: ReadonlyMap<string, Model>): Model {
  const { name, display_name, vendor } = model;
  const donor = [name, name.slice(name.lastIndexOf('/') + 1)]
    .map((key) => byName.get(key))
    .find((other) => other && other !== model && !needsEnrichment(other));
  return {
    ...model,
    display_name: display_name || donor?.display_name,
    vendor: isKnownVendor(vendor) ? vendor : (donor?.vendor ?? vendorInPath(name) ?? vendor),
  };
}

/** Names such as `openai/gpt-6` begin with the vendor. */
function vendorInPath(name: string): string | undefined {
  const prefix = name.slice(0, Math.max(name.lastIndexOf('/'), 0)).toLowerCase();
  return isKnownVendor(prefix) && Object.hasOwn(vendorTexts, prefix) ? prefix : undefined;
}

function isKnownVendor(vendor: string | undefined): vendor is string {
  return Boolean(vendor) && vendor !== 'other';
}
