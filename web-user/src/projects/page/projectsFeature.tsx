import { lazy, Suspense } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const ProjectsPage = lazy(() =>
  import('../list/ProjectsPage.tsx').then((module) => ({ default: module.ProjectsPage })),
);

/** The pages of projects. */
export const projectsFeature: Feature = {
  name: 'projects',
  routes: () => [
    <Route
      key="projects"
      path="projects"
      element={
        <Suspense fallback={<div className="page-main" />}>
          <ProjectsPage />
        </Suspense>
      }
    />,
  ],
};
