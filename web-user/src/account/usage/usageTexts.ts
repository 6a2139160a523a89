import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export const usageTexts = withBrand({
  title: { zh: '用量', en: 'Usage' },
  infoLabel: { zh: '用量统计说明', en: 'How usage is counted' },
  info: {
    zh: '自有 Key 按服务商价格估算，ChatGPT 订阅只统计 Token；统计有几分钟延迟。',
    en: 'Your own keys are estimated at provider prices; ChatGPT subscriptions only count tokens. Stats lag a few minutes.',
  },

  // Toolbar
  metric: { zh: '统计指标', en: 'Usage metric' },
  tokens: { zh: 'Token', en: 'Token' },
  spend: { zh: '花费', en: 'Spend' },
  period: { zh: '时间筛选', en: 'Filter by period' },
  range7: { zh: '最近 7 天', en: 'Last 7 days' },
  range14: { zh: '最近 14 天', en: 'Last 14 days' },
  range30: { zh: '最近 30 天', en: 'Last 30 days' },
  range90: { zh: '最近 90 天', en: 'Last 90 days' },
  rangeAll: { zh: '全部时间', en: 'All time' },

  // Chart
  tokenUsage: { zh: 'Token 用量', en: 'Token usage' },
  costTrend: { zh: '估算花费趋势', en: 'Estimated spend over time' },
  daily: { zh: '按天汇总', en: 'Daily totals' },
  weekly: { zh: '每 7 天汇总', en: '7-day totals' },
  monthly: { zh: '每 30 天汇总', en: '30-day totals' },
  chartLabel: {
    zh: '用量趋势，使用左右方向键查看各时段',
    en: 'Usage trend, use left and right arrows to inspect periods',
  },
  noUsage: { zh: '暂无用量记录', en: 'No usage records' },
  loadFailed: { zh: '读取失败：{msg}', en: 'Couldn’t load: {msg}' },

  // Amounts
  estimate: { zh: '估算 {money}', en: 'Est. {money}' },
  partial: { zh: '{money} 部分', en: '{money} partial' },
  costMissing: {
    zh: '这些用量没有价格（订阅或目录缺价），不计估算费用',
    en: 'No price for this usage (subscription or missing catalog price), so it’s not in the estimate',
  },
  costPartial: {
    zh: '部分轮次没有价格，估算只含有价格的部分',
    en: 'Some turns have no price; the estimate covers only the priced ones',
  },

  // Tables
  costColumn: { zh: '估算花费 (USD)', en: 'Est. spend (USD)' },
  bySource: { zh: '按来源', en: 'By source' },
  source: { zh: '来源', en: 'Sources' },
  platform: { zh: '{brand} 平台额度', en: '{brand} platform balance' },
  byok: { zh: '自有 Key', en: 'Your keys' },
  personalSub: { zh: '个人订阅', en: 'Personal subscription' },
  planLimits: { zh: '订阅额度', en: 'Plan limits' },
  account: { zh: '账号', en: 'Account' },
  used: { zh: '已用', en: 'Used' },
  byModel: { zh: '按模型', en: 'By model' },
  model: { zh: '模型', en: 'Model' },
  byChat: { zh: '按对话', en: 'By chat' },
  chats: { zh: '对话', en: 'Chats' },
  systemAssistant: { zh: '系统助手', en: 'System assistant' },
  chatId: { zh: '{name}（{id}）', en: '{name} ({id})' },
  dailyUsage: { zh: '每日用量', en: 'Daily usage' },
  date: { zh: '日期', en: 'Date' },

  // Allowances of subscriptions
  win5h: { zh: '5 小时', en: '5-hour' },
  win7d: { zh: '7 天', en: '7-day' },
  win7dOpus: { zh: '7 天 Opus', en: '7-day Opus' },
  win7dSonnet: { zh: '7 天 Sonnet', en: '7-day Sonnet' },
  winReset: { zh: '{time} 重置', en: 'resets {time}' },
  winExhausted: { zh: '已用尽', en: 'Used up' },
} satisfies Record<string, TextPair>);
