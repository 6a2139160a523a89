/*
 * Labels of the frame in Chinese and English; the sidebar toggle has separate ones for either
 * state and for its command.
 */
import type { TextPair } from '@qd/core/text.ts';

export const frameTexts = {
  collapse: { zh: '收起侧栏', en: 'Hide sidebar' },
  expand: { zh: '展开侧栏', en: 'Show sidebar' },
  toggle: { zh: '切换侧栏', en: 'Toggle sidebar' },
  features: { zh: '功能入口', en: 'Navigation' },
  back: { zh: '后退', en: 'Back' },
  forward: { zh: '前进', en: 'Forward' },
  skip: { zh: '跳到页面内容', en: 'Skip to page' },
  sidebar: { zh: '侧栏', en: 'Sidebar' },
} satisfies Record<string, TextPair>;
