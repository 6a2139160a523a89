import type { SubagentView } from '@qd/core/domain/subagents/subagents.ts';
import type { Language } from '@qd/core/text.ts';
import { effortLevels, isEffortLevel } from '#models/model-choice/index.ts';
import { subagentPalette, type SubagentFace } from './subagentPalette.ts';

/** A subagent with its colour and name, and its task and effort in words. */
export interface DecoratedSubagentView extends SubagentView, SubagentFace {
  /** Empty when the service doesn't tell it. */
  effort: string;
}

const decorated: Record<Language, WeakMap<SubagentView, DecoratedSubagentView>> = {
  zh: new WeakMap(),
  en: new WeakMap(),
};

/** The same object for the same view, so that nothing is drawn again while nothing has changed. */
export function decorateSubagentView(
  view: SubagentView,
  language: Language,
): DecoratedSubagentView {
  const known = decorated[language].get(view);
  if (known) return known;
  const { order, taskMsg, effort = '' } = view;
  const task = taskMsg?.[language] ?? view.task;
  const result = {
    ...subagentPalette(order, language),
    ...view,
    task,
    // Without a description, the stand-in is all that there is to say.
    brief: view.brief === view.task ? task : view.brief,
    effort: isEffortLevel(effort) ? effortLevels[effort].label[language] : effort,
  };
  decorated[language].set(view, result);
  return result;
}
