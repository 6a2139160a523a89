import type { TextPair } from '@qd/core/text.ts';

export const listTexts = {
  listSub: {
    zh: '工作区中的本机与云端项目',
    en: 'Local and cloud projects in your workspace',
  },
  searchProjects: { zh: '搜索项目', en: 'Search projects' },
  loadingProjects: { zh: '正在加载项目…', en: 'Loading projects…' },
  loadFailed: { zh: '加载项目失败：{error}', en: 'Couldn’t load projects: {error}' },
  projectList: { zh: '项目列表', en: 'Project list' },
  noMatch: { zh: '没有匹配的项目', en: 'No matching projects' },
  noProjects: { zh: '还没有项目', en: 'No projects yet' },
  noProjectsSub: {
    zh: '从零新建，或从 GitHub、本地导入已有项目。',
    en: 'Start from scratch, or import from GitHub or a local folder.',
  },
  updated: { zh: '{ago}更新', en: 'Updated {ago}' },
  notUsed: { zh: '尚未使用', en: 'Not used yet' },
} satisfies Record<string, TextPair>;
