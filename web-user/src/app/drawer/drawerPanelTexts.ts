/*
 * Holds the Chinese and English wording of the drawer panel and its new-tab menu, as pairs from
 * which `useT` picks one.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * `satisfies` checks every pair yet keeps the exact keys, so a misspelt text name fails to
 * compile.
 */
export const drawerPanelTexts = {
  tabs: { zh: '右侧面板标签页', en: 'Panel tabs' },
  newTab: { zh: '新建标签页', en: 'New tab' },
  fullScreen: { zh: '全屏', en: 'Full screen' },
  unavailable: { zh: '这个标签页在当前端不可用', en: 'This tab isn’t available here' },
  openFailed: { zh: '打开标签页失败', en: 'Couldn’t open the tab' },
  emptyTitle: {
    zh: '这里集中查看任务的各类内容',
    en: 'Everything about the task, in one place',
  },
  emptyHint: {
    zh: '从对话、顶栏或「+」打开改动、文件、浏览器和云主机，它们都会作为标签页留在这里。',
    en: 'Open changes, files, the browser, or the cloud server from the chat, the top bar, or “+”. They stay here as tabs.',
  },
} satisfies Record<string, TextPair>;
