import type { TextTemplate } from '@qd/core/text.ts';

/** Words of the user's side of a transcript, and what sub-sessions report there. */
export const userRowTexts = {
  you: { zh: '你', en: 'You' },
  youSaid: { zh: '你：{text}', en: 'You: {text}' },
  showLess: { zh: '收起', en: 'Show less' },
  showMore: { zh: '显示更多', en: 'Show more' },
  edited: { zh: '已编辑', en: 'Edited' },
  edit: { zh: '修改', en: 'Edit' },
  sendFailed: {
    zh: '连接暂时中断，消息还未发送。内容已保留，可以重试。',
    en: 'The connection was interrupted. Your message hasn’t been sent and is kept here. Try again.',
  },
  resending: {
    zh: '连接暂时中断，恢复后会自动发送。内容已保留。',
    en: 'The connection was interrupted. Your message is kept here and goes out by itself.',
  },
  supersededHead: {
    zh: '已修改，{n} 条记录已作废',
    en: 'Edited · {n} records discarded',
  },
  loadFailed: { zh: '加载失败', en: 'Couldn’t load' },
  supersededList: { zh: '已作废的记录', en: 'Discarded records' },
  supersededEmpty: { zh: '没有可显示的记录', en: 'Nothing to show' },
  spawnDone: {
    zh: '「{title}」已完成：{summary}，结论已回传',
    en: '“{title}” finished: {summary}, reported back',
  },
  spawnDoneBare: {
    zh: '「{title}」已完成，结论已回传',
    en: '“{title}” finished and reported back',
  },
  spawnStopped: { zh: '「{title}」已停止', en: '“{title}” stopped' },
  spawnInterrupted: { zh: '「{title}」已中断', en: '“{title}” was interrupted' },
  spawnFailed: { zh: '「{title}」运行失败', en: '“{title}” failed' },
  spawnWaiting: { zh: '「{title}」在等你处理', en: '“{title}” needs you' },
  spawnWithSummary: { zh: '{head}：{summary}', en: '{head}: {summary}' },
  spawnUnknown: { zh: '子会话已回传结果', en: 'A sub-session reported back' },
  spawnUntitled: { zh: '子会话', en: 'Sub-session' },
} satisfies Record<string, TextTemplate>;
