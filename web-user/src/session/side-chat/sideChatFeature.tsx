import type { Feature } from '#app/feature.ts';
import { registerDrawerTab } from '#panel/session-drawer/index.ts';
import { SideChatTabView } from './SideChatTabView.tsx';

/** A chat beside each session's own, in a tab of its right drawer. */
export const sideChatFeature: Feature = {
  name: 'sidechat',
  register: (app) => registerDrawerTab(app, 'sideChat', SideChatTabView),
};
