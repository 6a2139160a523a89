import { useT } from '#kit/text/useT.ts';
import { defaultModelText } from './sourceNames.ts';
import { useHarnessModelSections } from './useHarnessModels.ts';

export interface ModelNameProps {
  harness: string;
  /** Without one the agent runs its default model. */
  model?: string;
}

/** What a model is called, within a text. Until that is known, its id. */
export function ModelName({ harness, model }: ModelNameProps) {
  const t = useT();
  const { nameOf } = useHarnessModelSections(harness, { withChoices: false });
  return model ? (nameOf(model) ?? model) : t(defaultModelText);
}
