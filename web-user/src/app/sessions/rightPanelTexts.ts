import type { TextPair } from '@qd/core/text.ts';

/** Words of the right panel and of the session header's commands around it. */
export const rightPanelTexts = {
  // The tabs, also in the menu that adds one
  changes: { zh: '改动', en: 'Changes' },
  files: { zh: '文件', en: 'Files' },
  browser: { zh: '浏览器', en: 'Browser' },
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  sideChat: { zh: '侧聊', en: 'Side chat' },
  subagents: { zh: '子代理', en: 'Subagents' },
  newTab: { zh: '新标签页', en: 'New tab' },

  // The panel's frame
  hidePanel: { zh: '收起右侧面板', en: 'Hide right panel' },
  showPanel: { zh: '展开右侧面板', en: 'Show right panel' },
  rightPanel: { zh: '右侧面板', en: 'Right panel' },
  resizeTip: { zh: '拖动调整宽度，双击恢复默认', en: 'Drag to resize; double-click to reset' },

  // The session header
  renamed: { zh: '已重命名', en: 'Renamed' },
  renameFailed: { zh: '重命名失败：{error}', en: 'Couldn’t rename: {error}' },
  syncMode: { zh: '同步方式', en: 'Sync mode' },
  taskSyncMode: { zh: '任务同步方式', en: 'Task sync mode' },
  thisTaskSyncMode: { zh: '本任务同步方式', en: 'Sync mode for this task' },
  syncInheritProject: { zh: '项目', en: 'project' },
  chatActions: { zh: '对话操作', en: 'Chat actions' },
  closePane: { zh: '关闭窗格', en: 'Close pane' },

  // The view of the cloud server, whose buttons shortcuts press
  fullView: { zh: '全屏查看', en: 'View full screen' },
  takeControl: { zh: '接管', en: 'Take control' },

  // Why the preview of a site isn't shown
  standaloneNoPreview: {
    zh: '独立对话不在项目中，暂不支持网站预览',
    en: 'Standalone chats aren’t in a project, so site preview isn’t available',
  },
  localNoPreview: {
    zh: '这个任务在本机运行，请在本机浏览器里打开',
    en: 'This task runs on this computer. Open it in a browser on this computer',
  },
  deviceNoPreview: {
    zh: '这个任务的命令在你的电脑上执行，开发服务器也在那台电脑上，请在那台电脑的客户端或浏览器里打开',
    en: 'This task runs commands on your computer, so the dev server is there too. Open it in the app or a browser on that computer',
  },
  serverNoPreview: {
    zh: '这个任务的命令在你登记的服务器上执行，开发服务器也在那台服务器上，暂时无法在这里预览',
    en: 'This task runs commands on your registered server, so the dev server is there too. It can’t be previewed here yet',
  },

  openFailed: { zh: '打开失败：{error}', en: 'Couldn’t open: {error}' },
} satisfies Record<string, TextPair>;
