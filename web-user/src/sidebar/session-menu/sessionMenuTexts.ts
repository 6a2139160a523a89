import type { TextPair } from '@qd/core/text.ts';

/** The menu of a chat. What the lists have words for stands in `sidebarTexts`. */
export const sessionMenuTexts = {
  sideChat: { zh: '新建侧聊', en: 'New side chat' },

  fork: { zh: '分叉', en: 'Fork' },
  forkHere: { zh: '在当前工作树中分叉对话', en: 'Fork chat in same worktree' },
  forkHereHint: {
    zh: '截至最后一个已完成回合的对话快照；与原对话共用目录与分支',
    en: 'A snapshot of the chat up to the last completed turn. Shares the folder and branch with the original chat',
  },
  forkNoTurn: {
    zh: '还没有已完成的回合，完成一轮后才能分叉',
    en: 'No finished turns yet. You can fork after one turn completes',
  },
  forkOpenFirst: { zh: '打开这个对话后才能分叉', en: 'Open this chat to fork it' },
  forkNew: { zh: '在新工作树中分叉对话', en: 'Fork chat in new worktree' },
  forkNewLater: {
    zh: '暂不支持：需要服务端创建独立工作树',
    en: 'Not supported yet: the server needs to create a separate worktree',
  },
  forkNoWorktree: {
    zh: '不在项目中的对话没有工作树',
    en: 'Chats outside a project have no worktree',
  },
  newHere: { zh: '在当前工作树中新建对话', en: 'New chat in this worktree' },
  newHereHint: {
    zh: '空白对话，沿用项目、Agent、模型与权限，不继承消息',
    en: 'A blank chat with the same project, agent, model and permissions, without the messages',
  },

  copy: { zh: '复制', en: 'Copy' },
  copyLink: { zh: '复制链接', en: 'Copy link' },
  copyMarkdown: { zh: '复制为 Markdown', en: 'Copy as Markdown' },
  copyMarkdownOpenFirst: {
    zh: '打开这个对话后才能复制为 Markdown',
    en: 'Open this chat to copy it as Markdown',
  },
  copyWorkdir: { zh: '复制工作目录', en: 'Copy working directory' },

  move: { zh: '移到项目…', en: 'Move to project…' },
  openTab: { zh: '在新标签页打开', en: 'Open in new tab' },
  timers: { zh: '会话定时', en: 'Session timers' },
  remove: { zh: '永久删除', en: 'Delete permanently' },
  removeLater: {
    zh: '任务结束或停止后才能删除',
    en: 'You can delete this after the task finishes or is stopped',
  },

  export: { zh: '导出为 .cshare', en: 'Export as .cshare' },
  exporting: { zh: '正在导出…', en: 'Exporting…' },
  exported: { zh: '已导出 {name}', en: 'Exported {name}' },
  exportFailed: { zh: '导出失败：{err}', en: 'Couldn’t export: {err}' },

  // What was done
  failed: { zh: '操作失败：{error}', en: 'Something went wrong: {error}' },
  markedRead: { zh: '已标为已读', en: 'Marked as read' },
  markedUnread: { zh: '已标为未读', en: 'Marked as unread' },
  linkCopied: { zh: '已复制对话链接', en: 'Chat link copied' },
  markdownCopied: { zh: '已复制为 Markdown', en: 'Copied as Markdown' },
  workdirCopied: { zh: '已复制工作目录 {dir}', en: 'Working directory copied: {dir}' },
  copyFailed: {
    zh: '复制失败，请手动选择复制',
    en: 'Couldn’t copy. Select and copy it manually',
  },
} satisfies Record<string, TextPair>;
