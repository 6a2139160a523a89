import { latePart } from '#app/late-parts/index.ts';
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { Suspense } from 'react';

// Nothing of it shows before a site is served.
const PreviewTabView = latePart(async () => (await import('./PreviewTabView.tsx')).default);

/** The browser in the right drawer. */
export function PreviewTab(props: DrawerTabProps) {
  return (
    <Suspense>
      <PreviewTabView {...props} />
    </Suspense>
  );
}
