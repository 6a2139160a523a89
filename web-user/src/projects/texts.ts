import type { TextPair } from '@qd/core/text.ts';

/** Words that several screens about projects share. What one alone says stands in its own folder. */
export const projectTexts = {
  projects: { zh: '项目', en: 'Projects' },
  newProject: { zh: '新建项目', en: 'New project' },
  getStarted: { zh: '开始创建', en: 'Get started' },
  projectSettings: { zh: '项目设置', en: 'Project settings' },
  deleteProject: { zh: '删除项目', en: 'Delete project' },
  openGithub: { zh: '在 GitHub 中打开', en: 'Open on GitHub' },
  moreActions: { zh: '更多操作', en: 'More actions' },
  commits: { zh: '提交记录', en: 'Commits' },
  viewAll: { zh: '查看全部', en: 'View all' },
  failed: { zh: '操作失败：{error}', en: 'Something went wrong: {error}' },
  /** A badge together with its hint. */
  labelHint: { zh: '{label}：{hint}', en: '{label}: {hint}' },
} satisfies Record<string, TextPair>;
