import type { Model } from '@qd/contracts/models.ts';
import type {
  ModelChoice,
  ModelChoiceSection,
  ModelChoiceSections,
  SourcePick,
} from '../choice.ts';
import {
  checkedRowMatcher,
  pickForModel,
  pickOf,
  sectionOfChoice,
  sectionPick,
} from '../lookups.ts';
import { uniqueByName } from '../sections.ts';
import { isPlatformSource } from '../sourceNames.ts';
import type { ModelTab } from './tabs.ts';

/** How many models stand in for a list in which none is recommended. */
const PLUS_LIST_FALLBACK = 5;

export interface PlusModelsInput {
  sections: ModelChoiceSections;
  choice: ModelChoice;
  /** The tab that holds the choice. */
  currentTab: ModelTab;
  /** The models that the user has picked for this list, if they have. */
  myModels?: readonly string[];
  /** Names of the models taken lately. */
  recent: readonly string[];
}

export interface PlusModelRow {
  key: string;
  model: Model;
  pick?: SourcePick;
  isChecked: boolean;
}

/** The platform's models, without what is its own of other sources. */
export function plusSections(all: ModelChoiceSections): ModelChoiceSections {
  const sections = all.sections.filter(({ source }) => isPlatformSource(source));
  const total = uniqueByName(sections.flatMap(({ models }) => models)).length;
  return { ...all, sections, total };
}

/**
 * The rows of the Plus list: the user's own selection, else what is recommended, recent or chosen.
 * The whole catalog would hide what most people look for.
 */
export function plusModelRows(input: PlusModelsInput): PlusModelRow[] {
  const { myModels, recent } = input;
  const platform = plusSections(input.sections);
  const choice = plusChoice(input);
  const own = myModels ? myModelsView(platform, choice, myModels) : [];
  const lists = own.some(({ models }) => models.length > 0)
    ? own
    : recommendedView(platform, choice, recent);

  const isCheckedRow = checkedRowMatcher(platform, choice);
  const rows = lists.flatMap(({ section, models }) => {
    const pick = sectionPick(section);
    return models.map((model) => ({
      key: `${section.key} ${model.name}`,
      model,
      pick,
      isChecked: isCheckedRow(model.name, section),
    }));
  });
  return onePerName(rows);
}

/** Several of the platform's sources may offer a model. Who reads the list can't tell them apart. */
function onePerName(rows: PlusModelRow[]): PlusModelRow[] {
  const nameOf = ({ model }: PlusModelRow) => model.display_name || model.name;
  const sameName = Map.groupBy(rows, nameOf);
  return rows.filter((row) => {
    const same = sameName.get(nameOf(row)) ?? [];
    return row === (same.find(({ isChecked }) => isChecked) ?? same[0]);
  });
}

/** The choice, if it is one of the platform's models and runs on the platform. */
function plusChoice({ sections, choice, currentTab }: PlusModelsInput): ModelChoice {
  if (currentTab !== 'plus' || !choice.model) return {};
  const pick = pickOf(choice) ?? pickForModel(sections, choice.model);
  return !pick || pick.source === 'gateway_issued' ? choice : {};
}

interface SectionList {
  section: ModelChoiceSection;
  models: readonly Model[];
}

function myModelsView(
  { sections }: ModelChoiceSections,
  { model: chosen }: ModelChoice,
  myModels: readonly string[],
): SectionList[] {
  const names = [...new Set(chosen ? [...myModels, chosen] : myModels)];
  return sections.map((section) => {
    const byName = new Map(section.models.map((model) => [model.name, model]));
    return { section, models: names.flatMap((name) => byName.get(name) ?? []) };
  });
}

function recommendedView(
  platform: ModelChoiceSections,
  choice: ModelChoice,
  recent: readonly string[],
): SectionList[] {
  const { sections } = platform;
  const chosenSection = choice.model ? sections[sectionOfChoice(platform, choice)] : undefined;
  const isUsual = ({ name, tier }: Model) => tier === 'recommended' || recent.includes(name);

  if (!sections.some(({ models }) => models.some(isUsual))) {
    return sections.slice(0, 1).map((section) => {
      const chosenFirst = section.models.toSorted(
        (a, b) => Number(b.name === choice.model) - Number(a.name === choice.model),
      );
      const kept = new Set(chosenFirst.slice(0, PLUS_LIST_FALLBACK));
      return { section, models: section.models.filter((model) => kept.has(model)) };
    });
  }
  return sections.map((section) => ({
    section,
    models: section.models.filter(
      (model) => isUsual(model) || (section === chosenSection && model.name === choice.model),
    ),
  }));
}
