import { useEffect, useRef } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { NewTaskChoice } from '../choice.ts';
import { choiceAfterHarnessChange, correctChoice } from './corrections.ts';
import type { HarnessModelSections } from '../useHarnessModels.ts';

export interface ChoiceCorrectionsOptions {
  value: NewTaskChoice;
  data: HarnessModelSections;
  noUltra: boolean;
  onCorrect: (value: NewTaskChoice) => void;
}

/**
 * Keeps a choice to what is offered while the data arrives and changes. Returns what to call when
 * the user takes another agent: its model is chosen as soon as its models are known.
 */
export function useChoiceCorrections(
  options: ChoiceCorrectionsOptions,
): (harness: string | undefined) => void {
  const { value, data, noUltra, onCorrect } = options;
  const { manifests, models, sections, loading } = data;
  const change = useRef<{ harness: string; previous: NewTaskChoice }>(undefined);
  const latestCorrect = useLatest(onCorrect);

  useEffect(() => {
    let corrected = value;
    const { harness, previous } = change.current ?? {};
    if (previous && harness === value.harness && sections.fromChoices && !loading) {
      change.current = undefined;
      const isOpen = !value.model && !value.source;
      if (isOpen) corrected = choiceAfterHarnessChange(value, previous, sections);
    }
    corrected = correctChoice(corrected, { manifests, models, sections, noUltra });
    if (corrected !== value) latestCorrect.current(corrected);
  }, [value, manifests, models, sections, loading, noUltra, latestCorrect]);

  return (harness) => {
    change.current = harness === undefined ? undefined : { harness, previous: value };
  };
}
