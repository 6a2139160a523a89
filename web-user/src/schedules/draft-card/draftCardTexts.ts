import type { TextPair } from '@qd/core/text.ts';

export const draftCardTexts = {
  expired: {
    zh: '定时任务草稿已过期作废，没有创建',
    en: 'The schedule draft expired — nothing was scheduled',
  },
  cancelled: { zh: '已取消，没有创建定时任务', en: 'Cancelled — nothing was scheduled' },
  created: { zh: '定时任务已创建', en: 'Scheduled task created' },
  createdNext: { zh: '已创建 · 下次运行 {when}', en: 'Scheduled · next run {when}' },
  createdPlan: { zh: '已创建 · {plan}', en: 'Scheduled · {plan}' },
  createdPaused: { zh: '已创建 · 当前已暂停', en: 'Scheduled · paused' },
  createdDeleted: { zh: '已创建，之后被删除', en: 'Scheduled, later deleted' },
  view: { zh: '在定时任务中查看', en: 'View in Scheduled' },
  confirm: { zh: '定时任务确认', en: 'Confirm scheduled task' },
  planNext: { zh: '{plan} · 下次运行 {when}', en: '{plan} · next run {when}' },
  command: { zh: '命令', en: 'Command' },
  prompt: { zh: '指令', en: 'Instructions' },
  project: { zh: '项目', en: 'Project' },
  model: { zh: '模型', en: 'Model' },
  notify: { zh: '通知', en: 'Notifications' },
  notNow: { zh: '不用了', en: 'Not now' },
} satisfies Record<string, TextPair>;
