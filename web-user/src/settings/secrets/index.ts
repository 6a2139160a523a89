// Secrets and variables: the pane in which their values are written.

export { projectSourceLabel } from './projectSourceLabel.ts';
export { SecretsPane } from './SecretsPane.tsx';
export { secretsTexts } from './secretsTexts.ts';
export { useProjectSecrets } from './useProjectSecrets.ts';
