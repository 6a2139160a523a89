import type { TextPair } from '@qd/core/text.ts';

export const forkTexts = {
  localHint: {
    zh: '本机运行的会话暂不能从中间分叉，可以改用“在当前工作树中新建对话”',
    en: 'Sessions running on this computer can’t be forked from the middle yet. Use “New chat in this worktree” instead',
  },
  tip: {
    zh: '从这一点开始一个新对话，当前对话保持不变。',
    en: 'Starts a new chat from this point. This one stays as it is.',
  },
  confirmTitle: { zh: '从这里分叉？', en: 'Fork from here?' },
  confirmFiles: {
    zh: '只复制对话，文件保持项目当前状态。',
    en: 'Only the chat is copied. Files stay as they are in the project.',
  },
  confirmRunning: {
    zh: '两个会话共用同一个目录，同时运行会互相覆盖。',
    en: 'Both sessions share one folder, so running them at the same time will overwrite each other’s changes.',
  },
  done: {
    zh: '已从这里分叉为新对话，原对话不受影响',
    en: 'Forked into a new chat; the original is unchanged',
  },
  doneBlank: {
    zh: '已在当前工作树中新建对话（沿用项目与设置，不含对话历史）',
    en: 'New chat started in the same worktree (same project and settings, no chat history)',
  },
  errLocal: {
    zh: '本机运行的会话暂不支持从中间分叉，可以用“在当前工作树中新建对话”',
    en: 'Sessions running on this computer can’t be forked from the middle yet. Use “New chat in this worktree” instead',
  },
  errCapability: {
    zh: '云主机需要升级后才能从这里分叉',
    en: 'Update the cloud server to fork from here',
  },
  errPoint: {
    zh: '只能从一轮结束时的回复处分叉',
    en: 'You can only fork from the reply at the end of a turn',
  },
  errBlank: { zh: '操作失败：{error}', en: 'Something went wrong: {error}' },
  errFailed: { zh: '分叉失败：{err}', en: 'Couldn’t fork: {err}' },
} satisfies Record<string, TextPair>;
