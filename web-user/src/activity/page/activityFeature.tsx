import { latePage } from '#app/late-parts/index.ts';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';

const ActivityRoute = latePage(async () => (await import('./ActivityRoute.tsx')).ActivityRoute);

/** The page of all tasks. */
export const activityFeature: Feature = {
  name: 'activity',
  routes: () => [<Route key="activity" path="activity" element={<ActivityRoute />} />],
};
