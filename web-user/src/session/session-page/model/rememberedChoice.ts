import { HARNESS_IDS, type EffortLevel } from '@qd/contracts/common.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { ModelChoice } from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';
import type { NewSessionPrefs } from '../../new-task/selection/index.ts';

/** What a choice within a session makes of the next new task. An unset field is forgotten. */
export function rememberedChoice(
  { harness: name }: Session,
  { model, effort, ...source }: ModelChoice & { effort?: EffortLevel },
): NewSessionPrefs {
  const harness = HARNESS_IDS.find((known) => known === name);
  if (!harness || !model) return { effort };
  return { model: { harness, model }, effort, source: parseSourcePick(source) };
}
