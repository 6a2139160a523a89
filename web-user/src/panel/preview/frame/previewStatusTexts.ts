import type { TextPair } from '@qd/core/text.ts';

/** Words about a development server that doesn't answer. */
export const previewStatusTexts = {
  cantConnect: { zh: '无法连接到 {addr}', en: 'Can’t connect to {addr}' },
  serverDown: {
    zh: '开发服务器可能还没启动或已经停止。',
    en: 'The dev server may not be running yet, or it stopped.',
  },
  restart: { zh: '重启', en: 'Restart' },
  restartTip: {
    zh: '让 Agent 重新启动这个开发服务器，启动后自动刷新',
    en: 'Ask the agent to restart this dev server. The page reloads when it’s back.',
  },
  noRestart: { zh: '无法自动重启：{why}', en: 'Can’t restart it automatically: {why}' },
  restarting: { zh: '正在重启 {addr}', en: 'Restarting {addr}' },
  restartingHint: {
    zh: '已让 Agent 重新启动开发服务器，启动后会自动刷新。',
    en: 'The agent is restarting the dev server. The page reloads when it’s back.',
  },
} satisfies Record<string, TextPair>;
