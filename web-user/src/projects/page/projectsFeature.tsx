import { lazy } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const ProjectsPage = lazy(() =>
  import('../list/ProjectsPage.tsx').then((module) => ({ default: module.ProjectsPage })),
);
const ProjectPage = lazy(() =>
  import('./ProjectPage.tsx').then((module) => ({ default: module.ProjectPage })),
);
const EnvSetupPage = lazy(() =>
  import('#server/env-setup/index.ts').then((module) => ({ default: module.EnvSetupPage })),
);

/** The pages of projects: all of them, and each one with its views. */
export const projectsFeature: Feature = {
  name: 'projects',
  routes: () => [
    <Route key="projects" path="projects" element={<ProjectsPage />} />,
    <Route key="env-setup" path="projects/:projectId/env-setup" element={<EnvSetupPage />} />,
    <Route key="project" path="projects/:projectId/:tab?" element={<ProjectPage />} />,
  ],
};
