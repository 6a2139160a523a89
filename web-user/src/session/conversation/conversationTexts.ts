import type { TextPair } from '@qd/core/text.ts';

export const conversationTexts = {
  refreshFailed: { zh: '会话信息刷新失败：{err}', en: 'Couldn’t refresh the session: {err}' },
  controlChanged: {
    zh: '会话控制权已变化（可能在另一端运行），已刷新会话状态',
    en: 'Control of this session changed (it may be running somewhere else). The session was refreshed',
  },
  stopTurnFailed: { zh: '停止本轮失败：{err}', en: 'Couldn’t stop this turn: {err}' },
  stopTurnTimeout: {
    zh: '停止本轮超时，请稍后再试；修改内容已保留。',
    en: 'Stopping timed out. Try again — your edit is kept.',
  },
  stopFailed: { zh: '停止失败：{err}', en: 'Couldn’t stop: {err}' },
} satisfies Record<string, TextPair>;
