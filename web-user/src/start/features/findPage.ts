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
  // The shell asks for the same few dozen pages whenever it is drawn, and each look costs as much as
  // opening one.
  const known = new Map<string, boolean>();

  function look(path: string): boolean {
    const paneId = matchPath('/settings/:paneId', parsePath(path).pathname ?? '')?.params.paneId;
    return matchRoutes(routes, path) !== null && (paneId === undefined || hasPane(paneId));
  }

  return (path) => {
    const found = known.get(path) ?? look(path);
    known.set(path, found);
    return found;
  };
}
