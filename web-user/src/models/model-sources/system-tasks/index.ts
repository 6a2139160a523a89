// What the service's own tasks run on.

export { SystemTaskModelsSection } from './SystemTaskModelsSection.tsx';
