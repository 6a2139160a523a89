export { ProjectGroup, type ProjectGroupProps } from './ProjectGroup.tsx';
export { usePinProject } from './usePinProject.ts';
