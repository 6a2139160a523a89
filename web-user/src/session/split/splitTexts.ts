/*
 * Holds the labels of the split view, each in Chinese and English.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * `satisfies` requires a text pair for each entry and still keeps the exact keys, so a misspelt
 * key fails the type check where it is used.
 */
export const splitTexts = {
  split: { zh: '分屏', en: 'Split view' },
  panes: { zh: '{n} 屏', en: '{n} panes' },
  swap: { zh: '与下一个窗格互换', en: 'Swap with next pane' },
  exit: { zh: '退出分屏', en: 'Exit split view' },
  paneError: { zh: '这个窗格出错了', en: 'Something went wrong in this pane' },
  closePane: { zh: '关闭窗格', en: 'Close pane' },
  dropHint: { zh: '拖入对话或点击选择', en: 'Drag a chat here or click to choose' },
  activePane: { zh: '当前窗格', en: 'Current pane' },
  emptyPane: { zh: '空窗格', en: 'Empty pane' },
  pane: { zh: '窗格', en: 'Pane' },
  focus: { zh: '切换到此对话', en: 'Focus this chat' },
  openHere: { zh: '在此打开', en: 'Open here' },
  addPane: { zh: '添加窗格', en: 'Add pane' },
  addChat: { zh: '添加对话', en: 'Add a chat' },
  newChat: { zh: '新对话', en: 'New chat' },
  noProject: { zh: '不在任何项目中', en: 'No project' },
} satisfies Record<string, TextPair>;
