import { createRoutesFromElements, matchPath, matchRoutes, parsePath } from 'react-router';
import type { Feature } from '#app/feature.ts';
import type { HasPage } from '#app/shell/index.ts';
import { FEATURES } from './index.ts';
import { featureRoutes } from './nesting.tsx';

/**
 * Looks a path up among the pages of the features. One address serves all panes of the settings, so
 * `hasPane` tells which of them are there.
 */
export function createPageFinder(
  features: readonly Feature[] = FEATURES,
  hasPane: (paneId: string) => boolean = () => true,
): HasPage {
  const routes = createRoutesFromElements(featureRoutes(features));
  return (path) => {
    const paneId = matchPath('/settings/:paneId', parsePath(path).pathname ?? '')?.params.paneId;
    return matchRoutes(routes, path) !== null && (paneId === undefined || hasPane(paneId));
  };
}
