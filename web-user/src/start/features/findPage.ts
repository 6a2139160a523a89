import { createRoutesFromElements, matchRoutes } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { FEATURES } from './index.ts';
import { featureRoutes } from './nesting.tsx';

/** Tells whether some feature has a page at a path, so that nothing leads where there is none. */
export type HasPage = (path: string) => boolean;

export function createPageFinder(features: readonly Feature[] = FEATURES): HasPage {
  const routes = createRoutesFromElements(featureRoutes(features));
  return (path) => matchRoutes(routes, path) !== null;
}
