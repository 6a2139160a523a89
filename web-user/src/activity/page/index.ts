// The history of all tasks, in every project.

export { activityFeature } from './activityFeature.tsx';
