import type { TextPair } from '@qd/core/text.ts';

/** Words that several screens about projects share. What one alone says stands in its own folder. */
export const projectTexts = {
  newProject: { zh: '新建项目', en: 'New project' },
  getStarted: { zh: '开始创建', en: 'Get started' },
} satisfies Record<string, TextPair>;
