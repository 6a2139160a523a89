import type { TextPair } from '@qd/core/text.ts';

/** What the panes of this area are called, in the list, in links and in the command menu. */
export const paneNames = {
  account: { zh: '账户', en: 'Account' },
  general: { zh: '通用', en: 'General' },
  inbox: { zh: '通知', en: 'Notifications' },
  appearance: { zh: '外观', en: 'Appearance' },
  usage: { zh: '用量', en: 'Usage' },
  security: { zh: '安全', en: 'Security' },
  connectors: { zh: '连接器', en: 'Connectors' },
  library: { zh: '插件', en: 'Plugins' },
  workspace: { zh: '基本信息', en: 'Overview' },
  wsvars: { zh: '密钥与环境变量', en: 'Secrets & variables' },
  projects: { zh: '项目', en: 'Projects' },
  archived: { zh: '已归档对话', en: 'Archived chats' },
} satisfies Record<string, TextPair>;
