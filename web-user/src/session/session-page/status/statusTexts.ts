import type { TextPair } from '@qd/core/text.ts';
import { noticeTexts } from '#app/notices/index.ts';

export const statusTexts = {
  waitingForServer: noticeTexts.waitingEnv,
  loading: noticeTexts.loadingChat,
  closed: noticeTexts.connClosed,
  queued: {
    zh: '排队中：本项目运行中的任务已达上限（5 个）或云主机恢复中，空出后按顺序自动开始；排队期间发的消息会在开始后处理。',
    en: 'Queued: this project has reached its limit of 5 running tasks, or the cloud server is resuming. Tasks start in order when a slot frees up. Messages you send while queued are handled once it starts.',
  },
  region: { zh: '状态区', en: 'Status' },
  local: { zh: '本机', en: 'Local' },
} satisfies Record<string, TextPair>;
