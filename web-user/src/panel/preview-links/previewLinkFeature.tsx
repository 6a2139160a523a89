/*
 * Adds the preview tab to the session drawer, resets the preview store with the app, and provides
 * the route of preview links. The page behind the route is imported on demand and needs the
 * suspense boundary meanwhile.
 */
import { joinUndos } from '@qd/core/undos.ts';
import { Suspense } from 'react';
import { Route } from 'react-router';
import { onAppReset } from '#app/appReset.ts';
import type { Feature } from '#app/feature.ts';
import { latePage } from '#app/late-parts/index.ts';
import { PreviewTab } from '../preview/browser/index.ts';
import { previewStore } from '../preview/model/index.ts';
import { registerDrawerTab } from '../session-drawer/index.ts';

const PreviewLinkPage = latePage(
  async () => (await import('./PreviewLinkPage.tsx')).PreviewLinkPage,
);

/** Previews of the sites that sessions serve, and the links that lead to them. */
export const previewLinkFeature: Feature = {
  name: 'previewLink',
  register(app) {
    // One undo takes back both registrations.
    return joinUndos([
      registerDrawerTab(app, 'preview', PreviewTab),
      onAppReset(app, previewStore.reset),
    ]);
  },
  // The page reads the location itself, so the parameter only shapes the match.
  routes: () => [
    <Route
      key="preview-link"
      path="p/:projectId/preview"
      element={
        <Suspense fallback={<div className="page-main" />}>
          <PreviewLinkPage />
        </Suspense>
      }
    />,
  ],
};
