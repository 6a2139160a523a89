import type { TextPair } from '@qd/core/text.ts';

export const SHELL_COMMAND_TEXT = {
  light: { zh: '浅色', en: 'Light' },
  dark: { zh: '深色', en: 'Dark' },
  system: { zh: '跟随系统', en: 'System' },
  noneNeedsYou: { zh: '没有等你处理的对话', en: 'No chats need you' },
  settings: { zh: '设置', en: 'Settings' },
  settingsItem: { zh: '设置 · {name}', en: 'Settings · {name}' },
  modelSources: { zh: '模型来源（订阅 / BYOK）', en: 'Model sources (subscriptions / BYOK)' },
  billing: { zh: '账单', en: 'Billing' },
  goTo: { zh: '前往', en: 'Go to' },
  goToItem: { zh: '前往 · {name}', en: 'Go to · {name}' },
  projects: { zh: '项目', en: 'Projects' },
  schedules: { zh: '定时任务', en: 'Scheduled tasks' },
  computer: { zh: '云主机', en: 'Cloud server' },
  activity: { zh: '活动', en: 'Activity' },
  general: { zh: '常规', en: 'General' },
  appearance: { zh: '外观', en: 'Appearance' },
  modeItem: { zh: '显示模式 · {name}', en: 'Display mode · {name}' },
  themeItem: { zh: '主题 · {name}', en: 'Theme · {name}' },
  switchLang: { zh: '切换语言为 {name}', en: 'Switch language to {name}' },
} satisfies Record<string, TextPair>;
