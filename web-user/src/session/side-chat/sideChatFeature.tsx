import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { Suspense } from 'react';
import type { Feature } from '#app/feature.ts';
import { latePart } from '#app/late-parts/index.ts';
import { registerDrawerTab } from '#panel/session-drawer/index.ts';

const SideChatTabView = latePart(
  async () => (await import('./SideChatTabView.tsx')).SideChatTabView,
);

/** A chat beside each session's own, in a tab of its right drawer. */
export const sideChatFeature: Feature = {
  name: 'sidechat',
  register: (app) => registerDrawerTab(app, 'sideChat', SideChatTab),
};

function SideChatTab(props: DrawerTabProps) {
  return (
    <Suspense>
      <SideChatTabView {...props} />
    </Suspense>
  );
}
