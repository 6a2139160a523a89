import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { lazy, Suspense } from 'react';

// Nothing of it shows before a site is served.
const PreviewTabView = lazy(() => import('./PreviewTabView.tsx'));

/** The browser in the right drawer. */
export function PreviewTab(props: DrawerTabProps) {
  return (
    <Suspense>
      <PreviewTabView {...props} />
    </Suspense>
  );
}
