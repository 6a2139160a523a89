import type { ModelConfig } from '@qd/contracts/models.ts';
import { isManagedByok, listByoks } from '#models/model-sources/providers/index.ts';

/** In the order in which they are shown. */
const ONBOARDING_STEPS = ['model', 'import', 'env'] as const;
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number];

/** Those that users of a release meet. The others show when a build is told to. */
const ENABLED_ONBOARDING_STEPS: readonly OnboardingStep[] = ['env'];

export interface OnboardingNeeds {
  plusOn: boolean;
  modelConfigured: boolean;
  hasCandidates: boolean;
}

export function chooseOnboardingSteps(
  { plusOn, modelConfigured, hasCandidates }: OnboardingNeeds,
  /** Shown in any case, unless there is nothing to import. */
  forced?: OnboardingStep,
): OnboardingStep[] {
  const isNeeded = { model: !modelConfigured, import: hasCandidates, env: !plusOn };
  return ONBOARDING_STEPS.filter((step) =>
    step === forced
      ? step !== 'import' || hasCandidates
      : ENABLED_ONBOARDING_STEPS.includes(step) && isNeeded[step],
  );
}

/** The user has a source of models besides the plan's own. */
export function isModelConfigured(config: ModelConfig | null | undefined): boolean {
  if (!config) return false;
  return (
    Boolean(config.subscriptions?.length) || listByoks(config).some((key) => !isManagedByok(key))
  );
}
