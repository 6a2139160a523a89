/*
 * Plugs the cloud server into the app: a route for its page, a tab in the session drawer, and two
 * components that the app's shell takes in. The views of the page and the tab come through dynamic
 * imports, so loading this module doesn't load them.
 */
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { Suspense } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { latePage, latePart } from '#app/late-parts/index.ts';
import { registerDrawerTab } from '#panel/session-drawer/index.ts';
import { keepGrantsOverReload } from '../desktop-connection/index.ts';
import { DesktopServerHost } from '../desktop/DesktopServerHost.tsx';
import { ProvisionDoneToast } from '../provision/index.ts';

const ServerTabView = latePart(
  async () => (await import('../desktop/ServerTabView.tsx')).ServerTabView,
);

const ServerRoute = latePage(async () => (await import('./ServerRoute.tsx')).ServerRoute);

/** The machine on which the user's agents work, and its desktop. */
export const serverFeature: Feature = {
  name: 'server',
  register(app) {
    // Both registrations hand back an undo. Joined into one, they let the app withdraw the feature
    // in a single step.
    return joinUndos([
      registerDrawerTab(app, 'computer', ServerTabInDrawer),
      keepGrantsOverReload(),
    ]);
  },
  ShellProvider: DesktopServerHost,
  ShellInner: ProvisionDoneToast,
  routes: () => [<Route key="computer" path="computer" element={<ServerRoute />} />],
};

/**
 * Keeps the wait for the late view inside the tab. Without a boundary here, the nearest one
 * further out would show its fallback instead.
 */
function ServerTabInDrawer(props: DrawerTabProps) {
  return (
    <Suspense>
      <ServerTabView {...props} />
    </Suspense>
  );
}
