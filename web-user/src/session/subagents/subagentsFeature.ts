import type { Feature } from '#app/feature.ts';
import { registerDrawerTab, SubagentTabView } from '#panel/session-drawer/index.ts';

/** A tab in a chat's drawer for each subagent that the user opens. */
export const subagentsFeature: Feature = {
  name: 'subagents',
  register: (app) => registerDrawerTab(app, 'subagent', SubagentTabView),
};
