import type { EffortLevel } from '@qd/contracts/common.ts';
import type { HarnessManifest, Model } from '@qd/contracts/models.ts';
import type { ModelChoice, ModelChoiceSections, NewTaskChoice } from '../choice.ts';
import { defaultEffort, modelEfforts, validEffort } from '../effortLevels.ts';
import { harnessList } from '../harnesses.ts';
import { choiceStillOffered, findChoiceModel } from '../lookups.ts';
import { tabDefaultPick, type PickedModel } from '../menu/index.ts';
import { modelUnavailability } from '../modelUnavailability.ts';
import { parseSourcePick } from '../remembered/index.ts';

export interface ChoiceFacts {
  /** Unset or null until they are known, as `models`: before that nothing counts as withdrawn. */
  manifests: readonly HarnessManifest[] | null | undefined;
  models: readonly Model[] | undefined;
  sections: ModelChoiceSections;
  /** The task won't run where the effort `ultra` can. */
  noUltra: boolean;
}

/** The choice without what is no longer offered; the same object when all of it is. */
export function correctChoice(value: NewTaskChoice, facts: ChoiceFacts): NewTaskChoice {
  const { manifests, models, sections } = facts;
  if (manifests?.length && !manifests.some(({ harness }) => harness === value.harness)) {
    return withoutModel({ ...value, harness: harnessList(manifests)[0]! });
  }
  if (!models) return value;

  if (!value.model) return value.source ? withoutModel(value) : value;
  if (!models.some(({ name }) => name === value.model)) return withoutModel(value);
  const isSourceGone =
    value.source && !(sections.fromChoices && choiceStillOffered(sections, value));
  const kept = isSourceGone ? { ...withoutModel(value), model: value.model } : value;

  const model = chosenModel(kept, facts);
  if (!model) return kept;
  if (modelUnavailability(model)) return withoutModel(kept);
  const effort = correctEffort(kept.effort, model, facts.noUltra);
  return effort === kept.effort ? kept : withEffort(kept, effort);
}

/** The record of the chosen model, as its source offers it. */
export function chosenModel(
  value: ModelChoice,
  { models = [], sections }: Pick<ChoiceFacts, 'models' | 'sections'>,
): Model | undefined {
  const { model: name } = value;
  if (!name) return undefined;
  return findChoiceModel(sections, value) ?? models.find((model) => model.name === name);
}

/** The model with the efforts that it has where nothing can run in parallel. */
export function withoutUltra(model: Model): Model {
  const { reasoning_efforts: efforts } = model;
  if (!efforts?.includes('ultra')) return model;
  const rest = efforts.filter((effort) => effort !== 'ultra');
  // Its default may be the middle of all.
  return { ...model, reasoning_efforts: rest, default_effort: defaultEffort(model) };
}

function correctEffort(
  effort: EffortLevel | undefined,
  model: Model,
  noUltra: boolean,
): EffortLevel | undefined {
  const isLost = noUltra && effort === 'ultra' && validEffort(effort, model) !== undefined;
  if (!isLost) return validEffort(effort, model);
  const rest = modelEfforts(withoutUltra(model));
  return rest.find((other) => other === 'xhigh') ?? rest.at(-1);
}

/** What a task runs with on another agent: the model and source of before if that has them too. */
export function choiceAfterHarnessChange(
  value: NewTaskChoice,
  previous: NewTaskChoice,
  sections: ModelChoiceSections,
): NewTaskChoice {
  const { model: name, source } = previous;
  const model =
    name && source && choiceStillOffered(sections, previous)
      ? findChoiceModel(sections, previous)
      : undefined;
  const picked = model
    ? { model, pick: parseSourcePick(previous) }
    : tabDefaultPick('plus', sections);
  return picked ? withPicked(value, picked) : value;
}

export function withPicked(value: NewTaskChoice, { model, pick }: PickedModel): NewTaskChoice {
  const { harness, effort } = value;
  const choice = { harness, model: model.name, ...parseSourcePick(pick) };
  return withEffort(choice, validEffort(effort, model));
}

/** The same agent and effort, on its default model. */
export function withoutModel({ harness, effort }: NewTaskChoice): NewTaskChoice {
  return withEffort({ harness }, effort);
}

function withEffort(
  { effort: _old, ...choice }: NewTaskChoice,
  effort: EffortLevel | undefined,
): NewTaskChoice {
  return effort ? { ...choice, effort } : choice;
}
