import type { TextPair } from '@qd/core/text.ts';

/** A page of the settings. */
export interface SettingsTab {
  id: string;
  group: 'personal' | 'integrations' | 'workspace';
  label: TextPair;
}

const SYNC: SettingsTab = { id: 'sync', group: 'integrations', label: { zh: '同步', en: 'Sync' } };

export const SETTINGS_TABS: readonly SettingsTab[] = [
  { id: 'account', group: 'personal', label: { zh: '账户', en: 'Account' } },
  { id: 'general', group: 'personal', label: { zh: '通用', en: 'General' } },
  { id: 'inbox', group: 'personal', label: { zh: '通知', en: 'Notifications' } },
  { id: 'appearance', group: 'personal', label: { zh: '外观', en: 'Appearance' } },
  { id: 'shortcuts', group: 'personal', label: { zh: '键盘快捷键', en: 'Keyboard shortcuts' } },
  { id: 'usage', group: 'personal', label: { zh: '用量', en: 'Usage' } },
  { id: 'security', group: 'personal', label: { zh: '安全', en: 'Security' } },
  { id: 'connectors', group: 'integrations', label: { zh: '连接器', en: 'Connectors' } },
  { id: 'library', group: 'integrations', label: { zh: '插件', en: 'Plugins' } },
  { id: 'imports', group: 'integrations', label: { zh: '会话导入', en: 'Import sessions' } },
  { id: 'workspace', group: 'workspace', label: { zh: '基本信息', en: 'Overview' } },
  { id: 'machines', group: 'workspace', label: { zh: '机器', en: 'Machines' } },
  { id: 'wsvars', group: 'workspace', label: { zh: '密钥与环境变量', en: 'Secrets & variables' } },
  { id: 'projects', group: 'workspace', label: { zh: '项目', en: 'Projects' } },
  { id: 'archived', group: 'workspace', label: { zh: '已归档对话', en: 'Archived chats' } },
];

/** The sync page exists only where folders are synced. */
export function settingsTabsFor(
  syncsOnWeb: boolean,
  syncsOnDesktop = false,
): readonly SettingsTab[] {
  if (!syncsOnWeb && !syncsOnDesktop) return SETTINGS_TABS;
  const index = SETTINGS_TABS.findIndex(({ id }) => id === 'library');
  return SETTINGS_TABS.toSpliced(index + 1, 0, SYNC);
}
