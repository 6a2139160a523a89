import type { TextPair } from '@qd/core/text.ts';

export const taskSummaryTexts = {
  title: { zh: '任务摘要', en: 'Task summary' },
  close: { zh: '关闭任务摘要', en: 'Close task summary' },
  none: { zh: '暂无', en: 'None' },
  plan: { zh: '计划', en: 'Plan' },
  openSubagent: { zh: '查看子代理 {name}', en: 'Open subagent {name}' },
  ended: { zh: '已结束', en: 'Ended' },
  pullRequests: { zh: '拉取请求', en: 'Pull requests' },
  processes: { zh: '后台进程', en: 'Background processes' },
  sources: { zh: '来源', en: 'Sources' },
  viewAll: { zh: '查看全部', en: 'View all' },
} satisfies Record<string, TextPair>;
