import { HARNESS_IDS } from '@qd/contracts/common.ts';
import type { DefaultChoice } from '@qd/contracts/models.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { pickOf, type NewTaskChoice } from '#models/model-choice/index.ts';
import { choiceFromDefault, parseSourcePick } from '#models/model-choice/remembered/index.ts';
import type { NewSessionPrefs } from '../selection/index.ts';

/**
 * What the next task is to run with, and how that came about:
 *
 *   last task → what the user chose last → what the service suggests
 *                                  the user's own pick ends all that
 */
export interface ChoiceState {
  readonly choice: NewTaskChoice;
  /** What the user chose last is taken over, if there was anything. */
  readonly hasPrefs: boolean;
  /** The service's suggestion is taken over, or comes too late. */
  readonly isSettled: boolean;
  /** The user has chosen something on this page. */
  readonly isPicked: boolean;
  /** The user chose the agent last, and left its model open. */
  readonly hasAgentAlone?: boolean;
}

export function withPrefs(
  state: ChoiceState,
  { model, effort, source }: NewSessionPrefs,
): ChoiceState {
  if (state.isPicked) return { ...state, hasPrefs: true };
  const { choice } = state;
  if (model && !model.model) {
    const { harness } = model;
    const isSame = harness === choice.harness;
    return {
      ...state,
      choice: { ...(isSame ? choice : { harness }), ...(effort && { effort }) },
      hasPrefs: true,
      // The model of its last task counts, which may have come along from another agent.
      isSettled: isSame && choice.model !== undefined,
      hasAgentAlone: true,
    };
  }
  return {
    ...state,
    choice: model
      ? { ...model, ...(source ?? pickOf(choice)), ...(effort && { effort }) }
      : { ...choice, ...(effort && { effort }) },
    hasPrefs: true,
    isSettled: model !== undefined,
  };
}

export function withSuggestion(
  state: ChoiceState,
  suggestion: DefaultChoice | undefined,
): ChoiceState {
  const { harness, effort } = state.choice;
  const isForOther = state.hasAgentAlone && (suggestion?.harness ?? harness) !== harness;
  if (!suggestion || state.isPicked || isForOther) return { ...state, isSettled: true };
  const choice = { ...choiceFromDefault(suggestion, harness), ...(effort && { effort }) };
  return { ...state, choice, isSettled: true };
}

/** What a pick has changed, to be remembered. A field without a value is forgotten. */
export function changedPrefs(before: NewTaskChoice, after: NewTaskChoice): NewSessionPrefs {
  const harness = HARNESS_IDS.find((known) => known === after.harness);
  const isOtherModel = before.harness !== after.harness || before.model !== after.model;
  const source = parseSourcePick(after);
  const isOtherSource = !deepEqual(source, parseSourcePick(before));
  return {
    ...(isOtherModel && {
      model: harness && { harness, ...(after.model && { model: after.model }) },
    }),
    ...(before.effort !== after.effort && { effort: after.effort }),
    // The source may have come by itself. A model that the user picks there is to run there again.
    ...((isOtherModel || isOtherSource) && { source }),
  };
}
