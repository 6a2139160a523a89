/*
 * Holds the Chinese and English wording for an account's access: its tools, the reasons for locked
 * switches, and the messages when a change or a disconnection fails. Components pass an entry to
 * the translator, together with values for the names in braces.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * The names in braces must be the same in both languages and match what the caller passes: with n
 * 2 and total 5, enabledCount reads "2 of 5 enabled". Some texts exist twice, as a label without a
 * full stop and as a sentence with one, like lost and lostSentence. The satisfies clause checks
 * that each entry is a pair and still keeps the exact keys, so a misspelt key fails to compile.
 */
export const accessTexts = {
  manageConnector: { zh: '管理连接器', en: 'Manage connector' },
  loading: { zh: '正在读取权限…', en: 'Loading granted access…' },
  loadFailed: { zh: '读取权限失败：{why}', en: 'Couldn’t load granted access: {why}' },
  account: { zh: '已连接的账号', en: 'Connected account' },
  onGithub: {
    zh: '可访问的仓库和组织在 GitHub 上设置。',
    en: 'Repository and organization access is granted on GitHub.',
  },
  manageOnGithub: { zh: '在 GitHub 上管理', en: 'Manage on GitHub' },
  reconnectForEmail: { zh: '重新连接后才能使用邮件工具。', en: 'Reconnect to use email tools.' },
  followsGoogle: { zh: '权限以 Google 上的授权为准', en: 'Access follows the grants from Google' },
  changeGranted: { zh: '更改权限', en: 'Change granted access' },
  access: { zh: '权限', en: 'Access' },
  accessNote: {
    zh: '这些工具和权限来自这个账号，更改保存后生效。',
    en: 'These tools and grants come from this account. Changes take effect after saving successfully.',
  },
  enabledCount: { zh: '已启用 {n} / {total}', en: '{n} of {total} enabled' },
  needsReconnect: { zh: '需要重新连接', en: 'Reconnect required' },
  lost: { zh: '连接已断开', en: 'Connection lost' },
  notGranted: { zh: '这个账号没有授予', en: 'Not granted for this account' },
  fixed: { zh: '这项权限不能更改', en: 'This permission cannot be changed' },
  noTools: { zh: '这个账号没有可管理的权限。', en: 'This account has no permissions to manage.' },
  mailAsks: {
    zh: '发送邮件前，Agent 仍会在对话里请你批准。',
    en: 'Your agent still asks for approval in the chat before sending email.',
  },
  reload: { zh: '刷新权限', en: 'Reload access' },

  // Why a change failed
  changedElsewhere: {
    zh: '权限刚被其他地方修改，已刷新，请重试。',
    en: 'Access changed elsewhere and was reloaded. Try again.',
  },
  needsReauth: {
    zh: '这个连接需要重新授权。重新连接后才能更改。',
    en: 'This connection needs to be authorized again. Reconnect to make changes.',
  },
  lostSentence: { zh: '连接已断开。', en: 'Connection lost.' },
  notMutable: { zh: '这项权限不能更改。', en: 'This permission can’t be changed.' },
  changeFailed: {
    zh: '更改没有保存。请刷新权限后重试。',
    en: 'Change wasn’t saved. Reload access and try again.',
  },
  disconnectFailed: {
    zh: '断开失败，连接仍然保留。请刷新权限后重试。',
    en: 'Couldn’t disconnect. The connection is kept. Reload access and try again.',
  },
} satisfies Record<string, TextPair>;
