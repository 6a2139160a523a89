import type { TextTemplate } from '@qd/core/text.ts';

export const newTaskTexts = {
  projectNone: { zh: '项目：不在任何项目中', en: 'Project: No project' },
  projectNamed: { zh: '项目：{name}', en: 'Project: {name}' },
  chooseProject: { zh: '选择项目', en: 'Choose a project' },
  noProject: { zh: '不在任何项目中', en: 'No project' },
  projects: { zh: '项目', en: 'Projects' },
  newProject: { zh: '新建项目', en: 'New project' },
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  deviceOffline: { zh: '设备离线', en: 'Device offline' },
  createdInCloud: { zh: '云端新建 · {name}', en: 'Created in cloud · {name}' },
  srcLocal: { zh: '本机', en: 'Local' },
  srcUploaded: { zh: '本地上传', en: 'Uploaded' },
  noProjects: { zh: '还没有项目', en: 'No projects yet' },
  configuring: { zh: '正在配置 · 尚未完成', en: 'Setting up · not ready yet' },
  searchProjects: { zh: '搜索项目', en: 'Search projects' },
  noMatchProjects: { zh: '没有匹配的项目', en: 'No matching projects' },
} satisfies Record<string, TextTemplate>;
