// The page on which a project gets its cloud environment.

export { EnvSetupPage } from './EnvSetupPage.tsx';
