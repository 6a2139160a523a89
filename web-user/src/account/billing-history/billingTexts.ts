import type { TextPair } from '@qd/core/text.ts';

export const billingTexts = {
  // Lines
  plus: { zh: 'Plus 套餐', en: 'Plus plan' },
  plusMonthly: { zh: 'Plus 套餐 · 月付', en: 'Plus plan · monthly' },
  plusYearly: { zh: 'Plus 套餐 · 年付', en: 'Plus plan · yearly' },
  bonus: { zh: '赠送余额', en: 'Bonus credit' },
  awaitingPayment: { zh: '待付款', en: 'Awaiting payment' },

  // Notes on a status
  unpaid: { zh: '待支付', en: 'Awaiting payment' },
  closed: { zh: '已关闭', en: 'Closed' },
  closedBecause: { zh: '已关闭：{reason}', en: 'Closed: {reason}' },
  manualReview: { zh: '待人工处理', en: 'Under manual review' },

  csvTime: { zh: '时间 (Asia/Shanghai)', en: 'Time (Asia/Shanghai)' },
} satisfies Record<string, TextPair>;

/** By the kind of an order. */
export const orderKindTexts: Readonly<Record<string, TextPair>> = {
  new: { zh: '开通', en: 'Activation' },
  renew: { zh: '续费', en: 'Renewal' },
  auto_renew: { zh: '自动续订', en: 'Auto-renewal' },
  complimentary: { zh: '运营赠送', en: 'Complimentary' },
};
