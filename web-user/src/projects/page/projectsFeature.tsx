import { latePage } from '#app/late-parts/index.ts';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const ProjectsPage = latePage(async () => (await import('../list/ProjectsPage.tsx')).ProjectsPage);
const ProjectPage = latePage(async () => (await import('./ProjectPage.tsx')).ProjectPage);
const EnvSetupPage = latePage(
  async () => (await import('#server/env-setup/index.ts')).EnvSetupPage,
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
