// The page of all scheduled tasks, and what becomes of their runs.

export { schedulesFeature } from './schedulesFeature.tsx';
