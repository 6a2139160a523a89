import type { TextPair } from '@qd/core/text.ts';

export const shortcutTexts = {
  title: { zh: '键盘快捷键', en: 'Keyboard shortcuts' },
  info: { zh: '键盘快捷键说明', en: 'About keyboard shortcuts' },
  infoText: {
    zh: '随时按 {help} 查看，更多功能在命令菜单 {palette}。',
    en: 'Press {help} any time. More in the command menu {palette}.',
  },
  viewInSettings: { zh: '在设置中查看', en: 'View in Settings' },
  palette: { zh: '命令菜单', en: 'Command menu' },
  search: { zh: '搜索命令', en: 'Search commands' },
  commands: { zh: '命令', en: 'Commands' },
  noMatch: { zh: '没有匹配的命令', en: 'No matching commands' },
  unassigned: { zh: '未分配', en: 'Not assigned' },
  click: { zh: '点击', en: 'click' },
  inBrowser: { zh: '浏览器中用 {keys}', en: 'In a browser: {keys}' },
  takenByBrowser: {
    zh: '网页版由浏览器占用，可在命令菜单执行',
    en: 'Taken by the browser; use the command menu',
  },
  noteSep: { zh: '；', en: '; ' },
  other: { zh: '其他', en: 'Other' },
} satisfies Record<string, TextPair>;
