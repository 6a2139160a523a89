import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { lazy, Suspense } from 'react';
import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { registerDrawerTab } from '#panel/session-drawer/index.ts';
import { keepGrantsOverReload } from '../desk/index.ts';
import { ComputerDeskHost } from '../desktop/ComputerDeskHost.tsx';
import { ProvisionDoneToast } from '../provision/index.ts';

const ComputerTabView = lazy(async () => ({
  default: (await import('../desktop/ComputerTabView.tsx')).ComputerTabView,
}));

const ComputerRoute = lazy(async () => ({
  default: (await import('./ComputerRoute.tsx')).ComputerRoute,
}));

/** The machine on which the user's agents work, and its desktop. */
export const computerFeature: Feature = {
  name: 'computer',
  register(app) {
    const undos = [registerDrawerTab(app, 'computer', ComputerTabInDrawer), keepGrantsOverReload()];
    return () => undos.forEach((undo) => undo());
  },
  ShellProvider: ComputerDeskHost,
  ShellInner: ProvisionDoneToast,
  routes: () => [<Route key="computer" path="computer" element={<ComputerRoute />} />],
};

function ComputerTabInDrawer(props: DrawerTabProps) {
  return (
    <Suspense>
      <ComputerTabView {...props} />
    </Suspense>
  );
}
