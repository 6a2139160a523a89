/*
 * Registers the drawer's tabs for changes and files, and lends their views the API call through a
 * provider. The views are imported when needed; a static import of either would put its code into
 * the first load.
 */
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { Suspense, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import type { Feature } from '#app/feature.ts';
import { latePart } from '#app/late-parts/index.ts';
import { registerDrawerTab } from '../session-drawer/index.ts';
import { FilesProvider } from './filesCall.tsx';

const ChangesView = latePart(async () => (await import('./ChangesView.tsx')).ChangesView);
const FilesTabView = latePart(async () => (await import('../files/FilesTabView.tsx')).FilesTabView);

/** A project's files, and what was changed in them, in the drawer beside a chat. */
export const filesFeature: Feature = {
  name: 'files',
  register(app) {
    const removeChanges = registerDrawerTab(app, 'changes', ChangesTab);
    const removeFiles = registerDrawerTab(app, 'files', FilesTab);
    // Takes back both registrations, the later one first.
    return () => {
      removeFiles();
      removeChanges();
    };
  },
  Provider: ({ app, children }: { app: AppServices; children: ReactNode }) => (
    <FilesProvider call={app.api.call}>{children}</FilesProvider>
  ),
};

/**
 * The boundary lies within the tab, so waiting for the view's code doesn't suspend the drawer
 * around it. Nothing shows meanwhile.
 */
function ChangesTab(props: DrawerTabProps) {
  return (
    <Suspense>
      <ChangesView {...props} />
    </Suspense>
  );
}

function FilesTab(props: DrawerTabProps) {
  return (
    <Suspense>
      <FilesTabView {...props} />
    </Suspense>
  );
}
