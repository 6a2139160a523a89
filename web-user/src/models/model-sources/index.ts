// What pays for the user's models, and the dialogs in which a source is added.

export { ByokSheet } from './key-sheet/index.ts';
export { ModelsSection, type ModelsSectionProps } from './ModelsSection.tsx';
export { SystemTaskModelsSection } from './system-tasks/index.ts';
export { NewSubscriptionSteps } from './subscriptions/index.ts';
