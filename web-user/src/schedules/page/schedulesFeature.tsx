import { latePage } from '#app/late-parts/index.ts';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const SchedulesRoute = latePage(async () => (await import('./SchedulesRoute.tsx')).SchedulesRoute);

/** The page of all scheduled tasks. */
export const schedulesFeature: Feature = {
  name: 'schedules',
  routes: () => [<Route key="schedules" path="schedules" element={<SchedulesRoute />} />],
};
