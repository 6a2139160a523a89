import type { EffortLevel } from '@qd/contracts/common.ts';
import type { ModelChoiceGroup } from '@qd/contracts/models.ts';
import type { HarnessChoices } from '@qd/core/stores/account.ts';
import {
  sameSource,
  validEffort,
  type NewTaskChoice,
  type SourcePick,
} from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';

export interface CreateSourceOptions {
  picked: NewTaskChoice;
  /** What the agent can run on. Undefined when that isn't known in time. */
  choices: Pick<HarnessChoices, 'groups'> | undefined;
  /** Names a source even when the user has picked none, or one that is gone. */
  fillDefault: boolean;
}

/** The source that pays for a new task. None leaves the choice to the service. */
export function resolveCreateSource({
  picked,
  choices,
  fillDefault,
}: CreateSourceOptions): SourcePick | undefined {
  const own = parseSourcePick(picked);
  // The service knows whether the pick still holds.
  if (!choices) return own;
  const { groups } = choices;
  if (!groups) return undefined;
  if (own && groups.some((group) => sameSource(pickOfGroup(group), own))) return own;
  const group = fillDefault ? usualGroup(groups, picked.model) : undefined;
  return group && pickOfGroup(group);
}

function pickOfGroup({ source, provider, source_ref }: ModelChoiceGroup): SourcePick | undefined {
  return parseSourcePick({ source, provider, ref: source_ref });
}

function usualGroup(
  groups: readonly ModelChoiceGroup[],
  model: string | undefined,
): ModelChoiceGroup | undefined {
  const offersModel = groups.filter(({ models = [] }) => models.some(({ name }) => name === model));
  const able = offersModel.length > 0 ? offersModel : groups.filter(({ models }) => models?.length);
  return able.find(({ is_default_source }) => is_default_source) ?? able[0];
}

/** The picked effort, if the picked model is known to offer it. */
export function resolveCreateEffort({
  picked,
  choices,
}: Pick<CreateSourceOptions, 'picked' | 'choices'>): EffortLevel | undefined {
  const models = choices?.groups?.flatMap((group) => group.models ?? []);
  const model = models?.find(({ name }) => name === picked.model);
  return validEffort(picked.effort, model);
}
