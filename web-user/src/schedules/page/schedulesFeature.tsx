import { lazy } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const SchedulesRoute = lazy(() =>
  import('./SchedulesRoute.tsx').then((module) => ({ default: module.SchedulesRoute })),
);

/** The page of all scheduled tasks. */
export const schedulesFeature: Feature = {
  name: 'schedules',
  routes: () => [<Route key="schedules" path="schedules" element={<SchedulesRoute />} />],
};
