/*
 * Holds the texts of a project's row and hover card in Chinese and English, looked up by key and
 * filled in by the translate function.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * A placeholder such as {name} must be spelled the same in both languages and match what the
 * caller passes. `task` and `tasks` differ in English only. `satisfies` checks the pairs while
 * keeping the exact keys, so a misspelled key fails to compile.
 */
export const projectTexts = {
  open: { zh: '展开 {name}', en: 'Expand {name}' },
  fold: { zh: '收起 {name}', en: 'Collapse {name}' },
  actionsFor: { zh: '{name} 的项目操作', en: 'Actions for {name}' },
  actions: { zh: '项目操作', en: 'Project actions' },
  newTaskIn: { zh: '在 {name} 新建任务', en: 'New task in {name}' },
  newTask: { zh: '在此项目新建任务', en: 'New task in this project' },
  newTaskWhere: { zh: '在此项目新建任务 · {where}', en: 'New task in this project · {where}' },

  // The card
  task: { zh: '{n} 个任务', en: '{n} task' },
  tasks: { zh: '{n} 个任务', en: '{n} tasks' },
  loadingTasks: { zh: '正在加载任务…', en: 'Loading tasks…' },
  loadingSources: { zh: '正在加载项目来源…', en: 'Loading project sources…' },
  sourcesFailed: {
    zh: '项目来源加载失败：{error}',
    en: 'Couldn’t load project sources: {error}',
  },
  uploaded: { zh: '本地上传', en: 'Uploaded' },
  uploadedFrom: { zh: '本地上传 · {path}', en: 'Uploaded · {path}' },
  noSources: { zh: '未关联仓库或文件夹', en: 'No repository or folder linked' },
  newTasks: { zh: '新任务{where}', en: 'New tasks: {where}' },
  noDevice: { zh: '没有记录所在设备', en: 'No device on record' },
  server: { zh: '云主机 · {status}', en: 'Cloud server · {status}' },
  noServer: { zh: '未开通', en: 'None yet' },
  edit: { zh: '编辑项目', en: 'Edit project' },
} satisfies Record<string, TextPair>;
