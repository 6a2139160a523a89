import type { TextTemplate } from '@qd/core/text.ts';

/** The words on subagents. */
export const subagentTexts = {
  // Their names, by colour
  coral: { zh: '珊瑚', en: 'Coral' },
  lagoon: { zh: '海湾', en: 'Lagoon' },
  iris: { zh: '鸢尾', en: 'Iris' },
  lime: { zh: '青柠', en: 'Lime' },
  amber: { zh: '琥珀', en: 'Amber' },
  sky: { zh: '晴空', en: 'Sky' },
  mainAgent: { zh: '主 Agent', en: 'Main agent' },

  // How a group of them stands
  nFailed: { zh: '{n} 失败', en: '{n} failed' },
  nStopped: { zh: '{n} 已停止', en: '{n} stopped' },
  allEnded: {
    zh: '{n} 个子代理已结束',
    en: '{n} subagents ended',
  },
  allDone: {
    zh: '{n} 个子代理已完成',
    en: '{n} subagents done',
  },
  started: {
    zh: '派出 {n} 个子代理',
    en: 'Started {n} subagents',
  },
  nDone: { zh: '{n} 已完成', en: '{n} done' },
  nRunning: { zh: '{n} 进行中', en: '{n} running' },
  openSubagentName: { zh: '查看子代理 {name}：{task}', en: 'Open subagent {name}: {task}' },

  // In the right panel
  subagent: { zh: '子代理', en: 'Subagent' },
  tabTitle: { zh: '子代理 {name} · {task}', en: 'Subagent {name} · {task}' },
  tabLabel: { zh: '子代理 {name}', en: 'Subagent {name}' },
  gone: { zh: '这个子代理已不在当前对话里', en: 'This subagent is no longer in this chat' },
  startedByMain: { zh: '子代理 · 由主对话派出', en: 'Subagent · started by the main chat' },
  elapsed: { zh: '用时', en: 'Time' },
  brief: { zh: '主对话交给它的任务', en: 'Task from the main chat' },
  activity: { zh: '活动', en: 'Activity' },
  readOnly: {
    zh: '只读 · 要调整它，直接在主对话里告诉 AI',
    en: 'Read-only · to change it, tell the AI in the main chat',
  },
  stop: { zh: '停止', en: 'Stop' },
  showInChat: { zh: '在对话中定位', en: 'Show in chat' },
  stopFailed: { zh: '停止失败：{reason}', en: 'Couldn’t stop: {reason}' },
  seconds: { zh: '{s} 秒', en: '{s}s' },
  minSec: { zh: '{m} 分 {s} 秒', en: '{m}m {s}s' },
  steps: { zh: '{n} 步', en: '{n} steps' },
  itsChanges: {
    zh: '它的改动 · {n} 个文件',
    en: 'Its changes · {n} files',
  },

  // Where a subagent stands
  queued: { zh: '等待开始', en: 'Queued' },
  running: { zh: '进行中', en: 'Running' },
  done: { zh: '已完成', en: 'Done' },

  // How it ended
  notFinished: { zh: '未完成', en: 'Failed' },
  handedBack: { zh: '已交回主对话', en: 'Handed back to the main chat' },
  stoppedNote: {
    zh: '已按你的要求停止，完成的改动保留在分支里。',
    en: 'Stopped as requested; finished changes stay on the branch.',
  },
  failedNote: { zh: '子代理运行失败。', en: 'The subagent failed.' },
  doneNote: { zh: '已完成。', en: 'Done.' },
} satisfies Record<string, TextTemplate>;
