import { lazy } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const ActivityRoute = lazy(() =>
  import('./ActivityRoute.tsx').then((module) => ({ default: module.ActivityRoute })),
);

/** The page of all tasks. */
export const activityFeature: Feature = {
  name: 'activity',
  routes: () => [<Route key="activity" path="activity" element={<ActivityRoute />} />],
};
