import type { OnboardingStep } from './stepRules.ts';

const STEP = /^(?:model|import|env)$/;

export interface ForcedStepOptions {
  /** Users of a release can't force anything. */
  release?: boolean;
  /** The query of the page's address. */
  search: string;
}

/** The step that a build for developers is told to show, as in `?onboarding=model`. */
export function forcedStep({
  release = true,
  search,
}: ForcedStepOptions): OnboardingStep | undefined {
  const wanted = release ? null : new URLSearchParams(search).get('onboarding');
  return wanted !== null && STEP.test(wanted) ? (wanted as OnboardingStep) : undefined;
}
