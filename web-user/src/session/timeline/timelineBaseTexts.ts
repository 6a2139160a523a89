import type { TextTemplate } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/** Words of the transcript itself: plain rows and the menu of its links. */
export const timelineBaseTexts = {
  durSec: { zh: '{s} 秒', en: '{s}s' },
  durMinSec: { zh: '{m} 分 {s} 秒', en: '{m}m {s}s' },
  turnDur: { zh: '本轮 {d}', en: 'This turn {d}' },
  thinkingSummary: { zh: '思考摘要', en: 'Thinking summary' },
  thinking: { zh: '思考', en: 'Thinking' },
  tool: { zh: '工具', en: 'Tool' },
  actions: {
    zh: '{n} 个动作 · {names}',
    en: ({ n = 0, names }) => `${n} ${pluralWord(n, 'action', 'actions')} · ${names}`,
  },
  nameSep: { zh: '、', en: ', ' },
  subagentSteps: {
    zh: '子代理 · {n} 步',
    en: 'Subagent · {n} steps',
  },
  approvalResolved: { zh: '已处理的审批', en: 'Resolved approval' },
  approvalNeeded: { zh: '等待批准', en: 'Approval needed' },
  supersededCount: {
    zh: '已作废 {n} 条记录',
    en: '{n} records discarded',
  },
  schedule: { zh: '定时任务', en: 'Scheduled' },
  codeBlock: { zh: '代码块', en: 'Code block' },
  linkMenu: { zh: '链接操作', en: 'Link actions' },
  linkNewTab: { zh: '在新标签页中打开', en: 'Open in new tab' },
  linkDefaultBrowser: { zh: '用默认浏览器打开', en: 'Open in default browser' },
  linkCopy: { zh: '复制链接', en: 'Copy link' },
  linkCopied: { zh: '已复制链接', en: 'Link copied' },
  linkCopyFailed: { zh: '复制失败，请重试', en: 'Couldn’t copy. Try again' },
} satisfies Record<string, TextTemplate>;
