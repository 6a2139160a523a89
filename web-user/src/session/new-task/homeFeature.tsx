import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { NewTaskPage } from './NewTaskPage.tsx';

/** The page on which tasks begin. */
export const homeFeature: Feature = {
  name: 'home',
  routes: () => [<Route key="home" index element={<NewTaskPage />} />],
};
