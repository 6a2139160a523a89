// The pages of projects: all of them, and each one.

export { projectsFeature } from './projectsFeature.tsx';
