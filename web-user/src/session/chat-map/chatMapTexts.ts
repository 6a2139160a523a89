import type { TextTemplate } from '@qd/core/text.ts';

export const chatMapTexts = {
  label: { zh: '对话导航', en: 'Chat map' },
  key: {
    zh: '对话导航，共 {n} 轮：展开轮次列表，选一轮跳过去',
    en: 'Chat map, {n} turns: open the turn list and pick one to jump to',
  },
  rounds: { zh: '轮次', en: 'Turns' },
  bookmarked: { zh: '（书签）', en: ' (bookmarked)' },
  waitingMark: { zh: '（等你批准）', en: ' (waiting for your approval)' },
  unmark: { zh: '取消书签', en: 'Remove bookmark' },
  mark: { zh: '加书签', en: 'Bookmark' },
  working: { zh: '正在处理…', en: 'Working…' },
  waiting: { zh: '停下来等你批准。', en: 'Waiting for your approval.' },
  tick: { zh: '第 {n} 轮：{ask}', en: 'Turn {n}: {ask}' },
} satisfies Record<string, TextTemplate>;
