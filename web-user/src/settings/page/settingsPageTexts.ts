import type { TextPair } from '@qd/core/text.ts';

export const settingsPageTexts = {
  title: { zh: '设置', en: 'Settings' },
  back: { zh: '返回设置', en: 'Back to settings' },
  categories: { zh: '设置分类', en: 'Settings categories' },
  search: { zh: '搜索设置', en: 'Search settings' },
  noMatch: { zh: '没有匹配的设置', en: 'No matching settings' },
  storageFailed: {
    zh: '无法在这台电脑上保存，你的选择只在关闭应用前有效。',
    en: 'Storage on this computer is unavailable. Your choice only applies until you close the app.',
  },
} satisfies Record<string, TextPair>;
