// What pays for the user's models, and the dialogs in which a source is added.

export { ModelsSection, type ModelsSectionProps } from './ModelsSection.tsx';
export { SystemTaskModelsSection } from './system-tasks/index.ts';
