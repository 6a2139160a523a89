export { ProjectGroup } from './ProjectGroup.tsx';
