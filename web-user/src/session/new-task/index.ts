export { homeFeature } from './homeFeature.tsx';
export { taskWait } from './taskWait.ts';
export { useTaskActions } from './useTaskActions.ts';
