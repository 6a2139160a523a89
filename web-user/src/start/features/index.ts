import type { Feature } from '#app/feature.ts';
import { activityFeature } from '#activity/page/index.ts';
import { syncFeature } from '#computer/folder-sync/index.ts';
import { localImportFeature } from '#computer/session-import/index.ts';
import { localRunFeature } from '#computer/local-run/index.ts';
import { drawerFeature } from '#app/drawer/drawerFeature.ts';
import { approvalsFeature } from '#session/approvals/index.ts';
import { composerFeature } from '#session/composer/index.ts';
import { homeFeature } from '#session/new-task/index.ts';
import { sessionFeature } from '#session/session-page/index.ts';
import { accountsFeature } from '#models/model-choice/index.ts';
import { sideChatFeature } from '#session/side-chat/index.ts';
import { subagentsFeature } from '#session/subagents/index.ts';
import { splitFeature } from '#session/split/index.ts';
import { onboardingFeature } from '#onboarding/steps/index.ts';
import { navFeature } from '../navFeature.ts';
import { preferencesFeature } from '#app/preferences/preferencesFeature.tsx';
import { projectsFeature } from '#projects/page/index.ts';
import { filesFeature } from '#panel/changes/index.ts';
import { previewLinkFeature } from '#panel/preview-links/index.ts';
import { serverFeature } from '#server/page/index.ts';
import { schedulesFeature } from '#schedules/page/index.ts';
import { notificationsFeature } from '#settings/notifications/index.ts';
import { settingsFeature } from '#settings/page/index.ts';
import { updatesFeature } from '#settings/updates/index.ts';
import { shortcutsFeature } from '#app/shortcuts/shortcutsFeature.ts';
import { FEATURE_ORDER, type FeatureName } from './order.ts';

/** Where a feature joins the interface: one line here. Its place is in `order.ts`. */
const records: Partial<Record<FeatureName, Feature>> = {
  shell: { name: 'shell' },
  drawer: drawerFeature,
  accounts: accountsFeature,
  files: filesFeature,
  subagents: subagentsFeature,
  home: homeFeature,
  markdown: { name: 'markdown' },
  chat: { name: 'chat' },
  approvals: approvalsFeature,
  shellBridge: { name: 'shellBridge' },
  projects: projectsFeature,
  activity: activityFeature,
  settings: settingsFeature,
  schedules: schedulesFeature,
  composer: composerFeature,
  sidebar: { name: 'sidebar' },
  preferences: preferencesFeature,
  notifications: notificationsFeature,
  shortcuts: shortcutsFeature,
  sidechat: sideChatFeature,
  split: splitFeature,
  session: sessionFeature,
  server: serverFeature,
  previewLink: previewLinkFeature,
  nav: navFeature,
  localimport: localImportFeature,
  sync: syncFeature,
  localrun: localRunFeature,
  onboarding: onboardingFeature,
  updates: updatesFeature,
};

export const FEATURES: readonly Feature[] = FEATURE_ORDER.flatMap((name) => records[name] ?? []);
