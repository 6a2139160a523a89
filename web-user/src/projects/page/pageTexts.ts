import type { TextPair, TextTemplate } from '@qd/core/text.ts';

export const pageTexts = {
  notFound: { zh: '项目不存在', en: 'Project not found' },
  allProjects: { zh: '所有项目', en: 'All projects' },
  loadFailed: { zh: '加载项目失败：{error}', en: 'Couldn’t load project: {error}' },
  loading: { zh: '正在加载项目…', en: 'Loading project…' },
  breadcrumb: { zh: '位置', en: 'Breadcrumb' },
  newTaskHere: { zh: '在此项目新建任务', en: 'New task in this project' },

  // Tasks
  recentTasks: { zh: '最近任务', en: 'Recent tasks' },
  noTasks: { zh: '还没有任务', en: 'No tasks yet' },
  noTasksSub: {
    zh: '在这个项目里发起的任务会显示在这里。',
    en: 'Tasks you start in this project show up here.',
  },
  newTask: { zh: '新建任务', en: 'New task' },
  turns: { zh: '{n} 轮', en: '{n} turns' },
  stRunning: { zh: '进行中', en: 'In progress' },

  // Files
  fileTree: { zh: '文件树', en: 'File tree' },
  showTree: { zh: '显示文件树', en: 'Show file tree' },
  hideTree: { zh: '隐藏文件树', en: 'Hide file tree' },
} satisfies Record<string, TextPair | TextTemplate>;
