/*
 * Holds the Chinese and English wording of the account menu and of its language picker. Names in
 * braces are filled in by the caller: `unread` with `n` set to 3 reads "3 unread", so a
 * placeholder must keep its name in both languages.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * `satisfies` checks that every entry is a text pair and still keeps the exact keys, so a misspelt
 * key fails to compile. The two unread account texts differ in English alone, for singular and
 * plural.
 */
export const accountMenuTexts = {
  account: { zh: '账户：{name}', en: 'Account: {name}' },
  accountUnreadOne: {
    zh: '账户：{name}，{n} 条未读通知',
    en: 'Account: {name}, {n} unread notification',
  },
  accountUnread: {
    zh: '账户：{name}，{n} 条未读通知',
    en: 'Account: {name}, {n} unread notifications',
  },
  menu: { zh: '账户菜单', en: 'Account menu' },
  download: { zh: '下载桌面客户端', en: 'Download the desktop app' },
  downloadFor: { zh: '下载桌面客户端（{chip}）', en: 'Download the desktop app ({chip})' },
  macOnly: { zh: '目前只支持 macOS', en: 'Currently macOS only' },
  chip_arm64: { zh: 'Apple 芯片', en: 'Apple silicon' },
  chip_x64: { zh: 'Intel 芯片', en: 'Intel' },
  alt_x64: { zh: 'Intel 芯片的 Mac 点这里', en: 'Mac with Intel? Click here' },
  notifications: { zh: '通知', en: 'Notifications' },
  unread: { zh: '{n} 条未读', en: '{n} unread' },
  settings: { zh: '设置', en: 'Settings' },
  language: { zh: '语言', en: 'Language' },
  appearance: { zh: '外观', en: 'Appearance' },
  light: { zh: '浅色', en: 'Light' },
  dark: { zh: '深色', en: 'Dark' },
  system: { zh: '跟随系统', en: 'System' },
  signOut: { zh: '登出', en: 'Sign out' },
} satisfies Record<string, TextPair>;

export const languagePickerTexts = {
  dialog: { zh: '选择语言', en: 'Choose language' },
  search: { zh: '搜索语言', en: 'Search languages' },
  list: { zh: '语言', en: 'Languages' },
  none: { zh: '没有匹配的语言', en: 'No matching languages' },
} satisfies Record<string, TextPair>;
