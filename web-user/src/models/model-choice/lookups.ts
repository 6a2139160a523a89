import type { Model } from '@qd/contracts/models.ts';
import type {
  ModelChoice,
  ModelChoicePart,
  ModelChoiceSection,
  ModelChoiceSections,
  SourcePick,
} from './choice.ts';
import { uniqueByName } from './sections.ts';
import { subscriptionAccountId } from './sourceNames.ts';

// Find a remembered choice again in what an agent can run on now.

/** The source that a section stands for. The plain catalog stands for none. */
export function sectionPick({ source, provider, ref }: ModelChoiceSection): SourcePick | undefined {
  if (source === 'catalog') return undefined;
  return { source, ...(provider && { provider }), ...(ref && { ref }) };
}

/** The source of a choice, if it names one. */
export function pickOf({ source, provider, ref }: ModelChoice): SourcePick | undefined {
  return source && { source, ...(provider && { provider }), ...(ref && { ref }) };
}

/** Whether both run on the same source. A pick without an account or key means any of its kind. */
export function sameSource(a: SourcePick | undefined, b: SourcePick | undefined): boolean {
  if (!a || !b || a.source !== b.source) return false;
  const areNamed = Boolean(a.ref && b.ref);
  switch (a.source) {
    case 'user_subscription':
      return (
        (a.provider ?? '') === (b.provider ?? '') &&
        (!areNamed || subscriptionAccountId(a.ref!) === subscriptionAccountId(b.ref!))
      );
    case 'user_api_key':
      return !areNamed || a.ref === b.ref;
    case 'gateway_issued':
      return true;
    default:
      return a.source satisfies never;
  }
}

/** The place of the section that offers a model, the default source first; −1 without one. */
function sectionOfModel({ sections }: ModelChoiceSections, model: string): number {
  const byDefault = sections.findIndex((section) => section.isDefault && holds(section, model));
  return byDefault >= 0 ? byDefault : sections.findIndex((section) => holds(section, model));
}

/** The place of the section that a choice belongs to; the first when it belongs nowhere. */
export function sectionOfChoice(all: ModelChoiceSections, choice: ModelChoice): number {
  const { model } = choice;
  if (!model) return 0;
  const pick = pickOf(choice);
  const own = all.sections.findIndex(
    (section) => holds(section, model) && sameSource(sectionPick(section), pick),
  );
  return own >= 0 ? own : Math.max(sectionOfModel(all, model), 0);
}

/** Of own keys, the one to run a model with: never one that lacks it while another has it. */
function partOfModel(
  { parts }: Pick<ModelChoiceSection, 'parts'>,
  model?: string,
): ModelChoicePart | undefined {
  const holdsIt = (part: ModelChoicePart) => model !== undefined && holds(part, model);
  return (
    parts.find((part) => part.isDefault && holdsIt(part)) ??
    parts.find(holdsIt) ??
    parts.find(({ isDefault }) => isDefault) ??
    parts[0]
  );
}

/** The source that runs a model of the section; of own keys, the one that offers it. */
export function pickForSectionModel(
  section: ModelChoiceSection,
  model?: string,
): SourcePick | undefined {
  const pick = sectionPick(section);
  if (pick?.source !== 'user_api_key' || pick.ref) return pick;
  const ref = partOfModel(section, model)?.sourceRef;
  return ref ? { ...pick, ref } : pick;
}

export function pickForModel(all: ModelChoiceSections, model: string): SourcePick | undefined {
  const section = all.sections[sectionOfChoice(all, { model })];
  return section && pickForSectionModel(section, model);
}

/** The source that runs a task for which nothing was chosen. */
export function defaultPick({ sections }: ModelChoiceSections): SourcePick | undefined {
  const section = sections.find(({ isDefault }) => isDefault) ?? sections[0];
  return section && pickForSectionModel(section);
}

/** The source that runs a task of which at most the model was chosen. */
export function usualPick(all: ModelChoiceSections, model?: string): SourcePick | undefined {
  const isOffered = model !== undefined && sectionOfModel(all, model) >= 0;
  return isOffered ? pickForModel(all, model) : defaultPick(all);
}

export function allChoiceModels({ sections }: ModelChoiceSections): Model[] {
  return uniqueByName(sections.flatMap(({ models }) => models));
}

/** The record of the chosen model, as its own source offers it where that is known. */
export function findChoiceModel(all: ModelChoiceSections, choice: ModelChoice): Model | undefined {
  const { model, source, ref } = choice;
  if (!model) return undefined;
  if (source === 'user_api_key' && ref) {
    const parts = all.sections.flatMap((section) => section.parts);
    const own = parts.find((part) => part.sourceRef === ref && holds(part, model));
    if (own) return modelIn(own, model);
  }
  const section = all.sections[sectionOfChoice(all, choice)];
  return (section && modelIn(section, model)) ?? modelIn({ models: allChoiceModels(all) }, model);
}

/** Whether the source of a choice is still there, and still has its model. */
export function choiceStillOffered(
  { sections }: ModelChoiceSections,
  choice: ModelChoice,
): boolean {
  const pick = pickOf(choice);
  if (!pick) return true;
  const hasModel = (place: { models: readonly Model[] }) =>
    !choice.model || holds(place, choice.model);

  if (pick.source === 'user_api_key' && pick.ref) {
    return sections.some(({ parts }) =>
      parts.some((part) => part.sourceRef === pick.ref && hasModel(part)),
    );
  }
  return sections.some((section) => sameSource(sectionPick(section), pick) && hasModel(section));
}

/**
 * Tells for the rows of a menu, asked from the top, which one is checked. Several sources may offer
 * the chosen model; it is checked once.
 */
export function checkedRowMatcher(
  all: ModelChoiceSections,
  choice: ModelChoice,
): (model: string, section: ModelChoiceSection) => boolean {
  const pick = pickOf(choice);
  const usual = choice.model ? all.sections[sectionOfModel(all, choice.model)] : undefined;
  let isFound = false;
  return (model, section) => {
    if (isFound || !choice.model || model !== choice.model) return false;
    isFound = pick ? sameSource(sectionPick(section), pick) : section.key === usual?.key;
    return isFound;
  };
}

function holds({ models }: { models: readonly Model[] }, name: string): boolean {
  return models.some((model) => model.name === name);
}

function modelIn({ models }: { models: readonly Model[] }, name: string): Model | undefined {
  return models.find((model) => model.name === name);
}
