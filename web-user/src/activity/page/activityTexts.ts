import type { TextPair } from '@qd/core/text.ts';

export const activityTexts = {
  filter: { zh: '筛选', en: 'Filter' },
  search: { zh: '搜索任务', en: 'Search chats' },
  time: { zh: '时间', en: 'Time' },
  project: { zh: '项目', en: 'Project' },
  noProject: { zh: '无项目', en: 'No project' },
  tasks: { zh: '任务', en: 'Tasks' },
  loadingTasks: { zh: '正在加载任务…', en: 'Loading tasks…' },
  none: { zh: '还没有任务', en: 'No chats yet' },
  noneHint: {
    zh: '在云端任务里发起第一个任务后，会出现在这里。',
    en: 'Your first cloud task will show up here.',
  },
  noMatch: { zh: '没有符合条件的任务', en: 'No matching chats' },
  noMatchHint: { zh: '换个时间范围或筛选条件试试。', en: 'Try another time range or filter.' },
} satisfies Record<string, TextPair>;
