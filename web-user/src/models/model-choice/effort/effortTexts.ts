/*
 * Holds the Chinese and English texts of the effort slider, the recommended badge it shares with
 * the list, and the question asked before Ultra.
 */
import type { TextPair } from '@qd/core/text.ts';

export const effortControlTexts = {
  recommended: { zh: '推荐', en: 'Recommended' },
  reset: { zh: '恢复默认', en: 'Reset to default' },
  ultraOn: {
    zh: '已开启 Ultra：用量会明显增加',
    en: 'Ultra is on — usage will be noticeably higher',
  },
} satisfies Record<string, TextPair>;

/**
 * UltraConfirm shows usage, time and then either plan or balance, depending on who pays. It uses
 * the English notes as list keys, so those must stay different from one another.
 */
export const ultraConfirmTexts = {
  title: { zh: '开启 Ultra 思考？', en: 'Turn on Ultra reasoning?' },
  desc: {
    zh: 'Ultra 会让模型进行最长时间的深度推理，适合疑难问题和跨模块的大型重构。',
    en: 'Ultra gives the model the longest, deepest reasoning — for tricky bugs and large cross-module refactors.',
  },
  usage: { zh: '约 2–3 倍', en: '~2–3×' },
  usageNote: { zh: '用量（相比超高）', en: 'usage vs. Extra high' },
  time: { zh: '更长', en: 'Longer' },
  timeNote: { zh: '单个任务耗时', en: 'time per task' },
  plan: { zh: '订阅额度', en: 'Plan limits' },
  planNote: { zh: '更快用完用量上限', en: 'used up faster' },
  balance: { zh: '余额扣费', en: 'From balance' },
  balanceNote: { zh: '按实际 token 计费', en: 'billed per token' },
  skip: { zh: '本任务内不再提醒', en: 'Don’t ask again this session' },
  confirm: { zh: '开启 Ultra', en: 'Turn on Ultra' },
} satisfies Record<string, TextPair>;
