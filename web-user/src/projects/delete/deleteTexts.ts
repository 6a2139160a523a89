/*
 * Holds the Chinese and English wording for deleting a project: the question itself, sentences
 * that may follow it, and what the check for unpushed work found or why it failed. Slots in
 * braces, such as {name} or {error}, are filled when a text is translated, the way the check's
 * error text passes in its error. Where the English depends on a count, the entry is a function
 * instead of a string.
 */
import type { TextTemplate } from '@qd/core/text.ts';

/**
 * `satisfies` checks each entry but keeps the exact keys, so a misspelled key fails to compile
 * where it is used.
 */
export const deleteTexts = {
  title: { zh: '删除项目「{name}」？', en: 'Delete “{name}”?' },
  body: {
    zh: '会删除这个云端环境，以及其中的文件和依赖缓存，删除后无法恢复。',
    en: 'This deletes the cloud environment with its files and dependency cache. It can’t be undone.',
  },
  // Sentences that may follow bring the blank before them.
  localSafe: {
    zh: '你本机的项目文件夹不受影响。',
    en: ' Your local project folder isn’t affected.',
  },
  chatsArchived: {
    zh: ' 项目下的 {n} 个对话会被归档，可以在设置里找回。',
    // Only exactly 1 takes the singular. Without a count, n is 0 and the plural is used: "Its 0
    // chats will be archived".
    en: ({ n = 0 }) =>
      n === 1
        ? ' Its chat will be archived; find it in Settings.'
        : ` Its ${n} chats will be archived; find them in Settings.`,
  },
  tasksDeleted: {
    zh: ' {n} 个定时任务会一起删除。',
    // Same rule as for the chats: 1 gives "Its scheduled task", 3 gives "Its 3 scheduled tasks".
    en: ({ n = 0 }) =>
      n === 1
        ? ' Its scheduled task is deleted too.'
        : ` Its ${n} scheduled tasks are deleted too.`,
  },

  // The check
  checking: { zh: '正在检查未推送改动…', en: 'Checking for unpushed changes…' },
  checkNoServer: {
    zh: '暂时无法检查未推送改动：云主机没有在运行',
    en: 'Can’t check for unpushed changes: the cloud server isn’t running',
  },
  checkFailed: {
    zh: '暂时无法检查未推送改动：{error}',
    en: 'Can’t check for unpushed changes: {error}',
  },
  stillTyped: {
    zh: '{reason}，仍可输入项目名删除。',
    en: '{reason}. You can still type the project name to delete it.',
  },
  unpushed: {
    zh: '有改动还没推送到远端，删除后会丢失',
    en: 'Some changes aren’t pushed yet; they’ll be lost',
  },
  filesUncommitted: {
    zh: '{n} 个文件未提交',
    en: '{n} uncommitted files',
  },
  filesLabel: { zh: '未提交文件', en: 'Uncommitted files' },
  commitsUnpushed: {
    zh: '{n} 个提交未推送到远端',
    en: '{n} commits not pushed',
  },
  commitsLabel: { zh: '未推送提交', en: 'Unpushed commits' },
  more: { zh: '还有 {n} 个', en: '{n} more' },
  truncated: {
    zh: '列表已截断，实际改动更多',
    en: 'List truncated; there are more changes',
  },

  // The name stands between the first two.
  typeLead: { zh: '输入项目名', en: 'Type' },
  typeTail: { zh: '确认删除', en: 'to confirm' },
  typeLabel: { zh: '输入项目名确认删除', en: 'Type the project name to confirm' },
} satisfies Record<string, TextTemplate>;
