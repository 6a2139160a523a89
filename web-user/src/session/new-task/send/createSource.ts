import type { EffortLevel } from '@qd/contracts/common.ts';
import type { ModelChoiceGroup } from '@qd/contracts/models.ts';
import type { HarnessChoices } from '@qd/core/stores/account.ts';
import { translate } from '#kit/text/language.ts';
import {
  buildModelChoiceSections,
  findChoiceModel,
  sameSource,
  usualPick,
  validEffort,
  type ModelChoiceSections,
  type NewTaskChoice,
  type SourcePick,
} from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';

export interface CreateSourceOptions {
  picked: NewTaskChoice;
  /** What the agent can run on. Undefined when that isn't known in time. */
  choices: Pick<HarnessChoices, 'groups' | 'isUnknown'> | undefined;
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
  if (!choices || choices.isUnknown) return own;
  const { groups } = choices;
  if (!groups) return undefined;
  if (own && groups.some((group) => sameSource(pickOfGroup(group), own))) return own;
  return fillDefault ? usualPick(sectionsOf(groups), picked.model) : undefined;
}

function pickOfGroup({ source, provider, source_ref }: ModelChoiceGroup): SourcePick | undefined {
  return parseSourcePick({ source, provider, ref: source_ref });
}

/** As the pickers read them, so that a task runs on what they show. */
function sectionsOf(groups: readonly ModelChoiceGroup[] | null): ModelChoiceSections {
  return buildModelChoiceSections({ groups }, translate);
}

/** The picked effort, if the picked model is known to offer it on its source. */
export function resolveCreateEffort({
  picked,
  choices,
}: Pick<CreateSourceOptions, 'picked' | 'choices'>): EffortLevel | undefined {
  const model = findChoiceModel(sectionsOf(choices?.groups ?? null), picked);
  return validEffort(picked.effort, model);
}
