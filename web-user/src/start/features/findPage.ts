import { createRoutesFromElements, matchRoutes } from 'react-router';
import type { Feature } from '#app/feature.ts';
import type { HasPage } from '#app/shell/index.ts';
import { FEATURES } from './index.ts';
import { featureRoutes } from './nesting.tsx';

/** Looks a path up among the pages of the features. */
export function createPageFinder(features: readonly Feature[] = FEATURES): HasPage {
  const routes = createRoutesFromElements(featureRoutes(features));
  return (path) => matchRoutes(routes, path) !== null;
}
