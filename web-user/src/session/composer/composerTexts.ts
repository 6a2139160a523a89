import type { TextPair } from '@qd/core/text.ts';

export const composerTexts = {
  message: { zh: '消息', en: 'Message' },
  send: { zh: '发送', en: 'Send' },
  stop: { zh: '停止本轮', en: 'Stop this turn' },
  sendWhenReady: { zh: '附件准备完成后即可发送', en: 'Send when attachments are ready' },
  sendSteerable: {
    zh: '发送：{cur}（Enter）；{mod}+Enter {other}',
    en: 'Send: {cur} (Enter); {mod}+Enter to {other}',
  },
  sendQueued: {
    zh: '发送：排队（{why}；Enter、{mod}+Enter 都按排队发出）',
    en: 'Send: queue ({why}; Enter and {mod}+Enter both queue)',
  },
  cannotSteer: {
    zh: '当前 Agent 不支持插话，会按排队发出',
    en: 'This agent can’t steer, so it’ll be queued',
  },
  queue: { zh: '排队', en: 'Queue' },
  steer: { zh: '插话', en: 'Steer' },
  queueFull: {
    zh: '排队已满 {n} 条，等前面的消息发出后再发',
    en: 'The queue is full ({n} messages). Send this after earlier ones go out.',
  },
  filesGone: {
    zh: '附件没有保留下来，请重新添加文件',
    en: 'The attachments weren’t kept. Add the files again',
  },
  dismissNotice: { zh: '关闭提示', en: 'Dismiss notice' },
  dictation: { zh: '听写（即将开放）', en: 'Dictation (coming soon)' },
  dictationTip: { zh: '听写：即将开放', en: 'Dictation: coming soon' },
} satisfies Record<string, TextPair>;
