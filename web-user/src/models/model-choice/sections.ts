import {
  CREDENTIAL_SOURCES,
  type DefaultChoice,
  type Model,
  type ModelChoiceGroup,
  type UnavailableSubscription,
} from '@qd/contracts/models.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { ModelChoicePart, ModelChoiceSection, ModelChoiceSections } from './choice.ts';
import { credentialSourceLabel, vendorLabel } from './sourceNames.ts';

const NO_SECTIONS: ModelChoiceSections = {
  sections: [],
  showTitles: false,
  total: 0,
  fromChoices: false,
};

export interface SectionsInput {
  /** What the service offers for the agent; null when it offers nothing. */
  groups: readonly ModelChoiceGroup[] | null;
  /** Shown in place of missing groups. */
  catalogModels?: readonly Model[];
  defaultChoice?: DefaultChoice;
  unavailable?: readonly UnavailableSubscription[];
  managedIds?: readonly string[];
}

/** Sorts what an agent can run on for the pickers: each subscription account by itself. */
export function buildModelChoiceSections(input: SectionsInput, t: Translate): ModelChoiceSections {
  const { catalogModels = [], defaultChoice, unavailable = [], managedIds = [] } = input;
  const groups = (input.groups ?? []).filter(({ models = [] }) => models.length > 0);
  const extras = {
    ...(unavailable.length > 0 && { unavailableSubs: unavailable }),
    ...(managedIds.length > 0 && { managed: managedIds }),
  };
  if (groups.length === 0) return { ...groupCatalogModels(catalogModels, t), ...extras };

  const sections = [...Map.groupBy(groups, sectionKey)]
    .map(([key, members]) => sectionOf(key, members, t))
    .toSorted((a, b) => placeOf(a) - placeOf(b));
  return {
    sections,
    showTitles: sections.some(({ source }) => source !== 'gateway_issued'),
    total: uniqueByName(groups.flatMap(({ models = [] }) => models)).length,
    fromChoices: true,
    ...(defaultChoice && !defaultChoice.from_last_choice && { serverDefault: defaultChoice }),
    ...extras,
  };
}

function sectionKey({ source, source_ref, provider = '' }: ModelChoiceGroup): string {
  return source === 'user_subscription' ? `${source}:${source_ref || provider}` : source;
}

/** A source that this version doesn't know stands last. */
function placeOf({ source }: ModelChoiceSection): number {
  const place = (CREDENTIAL_SOURCES as readonly string[]).indexOf(source);
  return place < 0 ? CREDENTIAL_SOURCES.length : place;
}

function sectionOf(
  key: string,
  groups: readonly ModelChoiceGroup[],
  t: Translate,
): ModelChoiceSection {
  const { source, provider, plan_label, account_hint, source_ref, label } = groups[0]!;
  return {
    key,
    source,
    provider,
    title: credentialSourceLabel({ source, provider }, t),
    isDefault: groups.some(({ is_default_source }) => is_default_source),
    planLabel: plan_label,
    accountHint: account_hint,
    ...(source === 'user_subscription' && { ref: source_ref, label }),
    parts: groups.map((group, index) => ({
      key: `${key}#${group.source_ref || group.vendor || index}`,
      vendor: group.vendor,
      sourceRef: group.source_ref,
      keyLabel: group.label,
      ...(groups.length > 1 && { label: t(vendorLabel(group.vendor || 'other')) }),
      degraded: group.degraded === true,
      isDefault: group.is_default_source === true,
      models: group.models ?? [],
    })),
    models: uniqueByName(groups.flatMap(({ models = [] }) => models)),
  };
}

/** The plain catalog, by vendor: what there is to choose when no sources are known. */
function groupCatalogModels(models: readonly Model[], t: Translate): ModelChoiceSections {
  if (models.length === 0) return NO_SECTIONS;

  const byVendor = [...Map.groupBy(models, ({ vendor }) => vendor || 'other')].toSorted(
    ([a], [b]) => Number(a === 'other') - Number(b === 'other'),
  );
  const parts = byVendor.map(([vendor, members]): ModelChoicePart => ({
    key: vendor,
    vendor,
    ...(byVendor.length > 1 && { label: t(vendorLabel(vendor)) }),
    degraded: false,
    isDefault: false,
    models: members,
  }));
  const unique = uniqueByName(models);
  const section: ModelChoiceSection = {
    key: 'catalog',
    source: 'catalog',
    title: '',
    isDefault: false,
    parts,
    models: unique,
  };
  return { sections: [section], showTitles: false, total: unique.length, fromChoices: false };
}

/** The first model of each name. */
export function uniqueByName(models: readonly Model[]): Model[] {
  const byName = new Map<string, Model>();
  for (const model of models) if (!byName.has(model.name)) byName.set(model.name, model);
  return [...byName.values()];
}
