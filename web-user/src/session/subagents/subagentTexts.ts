import type { TextTemplate } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/** The words on subagents. */
export const subagentTexts = {
  // Their names, by colour
  coral: { zh: '珊瑚', en: 'Coral' },
  lagoon: { zh: '海湾', en: 'Lagoon' },
  iris: { zh: '鸢尾', en: 'Iris' },
  lime: { zh: '青柠', en: 'Lime' },
  amber: { zh: '琥珀', en: 'Amber' },
  sky: { zh: '晴空', en: 'Sky' },

  // How a group of them stands
  nFailed: { zh: '{n} 失败', en: '{n} failed' },
  nStopped: { zh: '{n} 已停止', en: '{n} stopped' },
  allEnded: {
    zh: '{n} 个子代理已结束',
    en: ({ n = 0 }) => `${n} ${pluralWord(n, 'subagent', 'subagents')} ended`,
  },
  allDone: {
    zh: '{n} 个子代理已完成',
    en: ({ n = 0 }) => `${n} ${pluralWord(n, 'subagent', 'subagents')} done`,
  },
  started: {
    zh: '派出 {n} 个子代理',
    en: ({ n = 0 }) => `Started ${n} ${pluralWord(n, 'subagent', 'subagents')}`,
  },
  nDone: { zh: '{n} 已完成', en: '{n} done' },
  nRunning: { zh: '{n} 进行中', en: '{n} running' },
  openSubagentName: { zh: '查看子代理 {name}：{task}', en: 'Open subagent {name}: {task}' },
} satisfies Record<string, TextTemplate>;
