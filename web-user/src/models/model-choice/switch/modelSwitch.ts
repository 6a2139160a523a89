import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Model } from '@qd/contracts/models.ts';
import type { SwitchPreview } from '@qd/contracts/modelSwitch.ts';
import type { ModelChoice, SourcePick } from '../choice.ts';
import { isEffortLevel, validEffort } from '../effortLevels.ts';
import { sameSource } from '../lookups.ts';
import type { SwitchChoice } from '../switchRequests.ts';

/** What a session is to run with from now on. */
export interface ModelSwitchChange extends SwitchChoice {
  /** What the new model is called. */
  switchedTo: string;
  /** The chat is made shorter first, if it has to be. */
  compact: boolean;
}

export interface SwitchInput {
  model: Model;
  pick?: SourcePick;
  /** The model and the source that the session runs with. */
  current: ModelChoice & { pick?: SourcePick };
  /** The effort that the user picked on this page. */
  pickedEffort?: EffortLevel;
}

/** The choice to switch to; nothing when the session runs with it already. */
export function switchChoice(input: SwitchInput): SwitchChoice | undefined {
  const { model, pick, current, pickedEffort } = input;
  const namesKey = pick?.source === 'user_api_key' && pick.ref && !current.pick?.ref;
  const isNewSource = pick !== undefined && (!sameSource(pick, current.pick) || Boolean(namesKey));
  if (model.name === current.model && !isNewSource) return undefined;
  const effort = validEffort(pickedEffort, model);
  // The source goes along in any case, so that the session runs on the one that the user sees.
  return { model: model.name, ...(isNewSource ? pick : current.pick), ...(effort && { effort }) };
}

/** The change once the service has told what it means. Without an answer the chat may get shorter. */
export function previewedChange(
  choice: SwitchChoice,
  switchedTo: string,
  preview: SwitchPreview | undefined,
): ModelSwitchChange {
  const effort = preview?.effective_effort;
  return {
    ...choice,
    ...(isEffortLevel(effort) && { effort }),
    switchedTo,
    compact: preview?.compact_needed !== false,
  };
}

/** A number of tokens, short: 1.2M, 35K. */
export function compactTokenCount(count: number): string {
  if (count >= 1_000_000) return `${Number((count / 1_000_000).toFixed(1))}M`;
  return count >= 1000 ? `${Math.round(count / 1000)}K` : String(count);
}
