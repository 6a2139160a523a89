import type { TextPair } from '@qd/core/text.ts';

export const projectTexts = {
  open: { zh: '展开 {name}', en: 'Expand {name}' },
  fold: { zh: '收起 {name}', en: 'Collapse {name}' },
  newTaskIn: { zh: '在 {name} 新建任务', en: 'New task in {name}' },
  newTask: { zh: '在此项目新建任务', en: 'New task in this project' },
  newTaskWhere: { zh: '在此项目新建任务 · {where}', en: 'New task in this project · {where}' },
} satisfies Record<string, TextPair>;
