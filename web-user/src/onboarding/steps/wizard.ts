// All that loads only for those who meet the first steps.

export { createPendingStore } from './import/pendingImports.ts';
export { planOnboarding } from './onboardingPlan.ts';
export { OnboardingWizardHost } from './OnboardingWizardHost.tsx';
