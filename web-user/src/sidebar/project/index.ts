export { ProjectGroup, type ProjectGroupProps } from './ProjectGroup.tsx';
