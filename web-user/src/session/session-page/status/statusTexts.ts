import type { TextPair } from '@qd/core/text.ts';

export const statusTexts = {
  waitingForServer: {
    zh: '云主机{status}，完成后会话自动恢复。',
    en: 'Cloud server: {status}. The chat resumes automatically when it’s done.',
  },
  loading: { zh: '正在加载对话…', en: 'Loading chat…' },
  closed: { zh: '连接已断开，请刷新页面', en: 'Disconnected. Please refresh the page' },
  queued: {
    zh: '排队中：本项目运行中的任务已达上限（5 个）或云主机恢复中，空出后按顺序自动开始；排队期间发的消息会在开始后处理。',
    en: 'Queued: this project has reached its limit of 5 running tasks, or the cloud server is resuming. Tasks start in order when a slot frees up. Messages you send while queued are handled once it starts.',
  },
  region: { zh: '状态区', en: 'Status' },
  local: { zh: '本机', en: 'Local' },
} satisfies Record<string, TextPair>;
