/*
 * Holds the wording of the changes views in Chinese and English. The names in braces must match
 * the values that callers pass along. A function stands where the wording depends on a value: 1
 * gives `1 file`, 2 gives `2 files`.
 */
import type { TextTemplate } from '@qd/core/text.ts';

/**
 * `satisfies` checks every entry but keeps the exact keys, so a misspelt key is a type error where
 * it is used.
 */
export const changesTexts = {
  sessionChanges: { zh: '本会话改动', en: 'Changes in this session' },
  scope: { zh: '改动范围', en: 'Scope' },
  fileCount: { zh: '{n} 个文件', en: ({ n }) => (n === 1 ? '1 file' : `${n} files`) },
  loadChangesFailed: { zh: '加载改动失败：{reason}', en: 'Couldn’t load changes: {reason}' },
  loadingChanges: { zh: '正在加载改动…', en: 'Loading changes…' },
  noChangesAll: { zh: '本任务还没有改动', en: 'No changes in this chat yet' },
  noChangesAllHint: {
    zh: 'AI 改动代码后，这里会列出文件和差异',
    en: 'Files and diffs show up here once AI edits code',
  },
  noChangesLast: { zh: '最近一轮没有改动', en: 'No changes in the last turn' },
  noChangesLastHint: {
    zh: '切到「全部」查看本任务累计的改动',
    en: 'Switch to All for everything changed in this chat',
  },
  diffOf: { zh: '{path} 的 diff', en: 'Diff of {path}' },
  noTextDiff: {
    zh: '（无文本 diff，可能是二进制文件）',
    en: '(No text diff — possibly a binary file)',
  },
  branch: { zh: '分支', en: 'Branch' },
  pushed: { zh: '已推送', en: 'pushed' },
  notPushed: { zh: '尚未推送', en: 'not pushed yet' },
  localNoRemote: { zh: '本地导入的环境 · 未关联远程仓库', en: 'Local environment · no remote' },
  prLink: { zh: 'PR #{n}', en: 'PR #{n}' },
} satisfies Record<string, TextTemplate>;
