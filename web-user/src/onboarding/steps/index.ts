// What meets a new user of the desktop app before anything else.

export { onboardingFeature } from './onboardingFeature.tsx';
