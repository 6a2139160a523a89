/*
 * Holds the Chinese and English wording for the rows, the sheet and the quota sentences. Names in
 * braces are filled in when a text is shown, so a placeholder must be spelled alike in both
 * languages and match the value that the caller passes. Some texts are nested: a window text goes
 * into limitReached or limitReachedUntil, and that whole sentence can go into staleQuota as
 * {text}. Rewording an inner text therefore changes each sentence built from it.
 */
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/** What the plan's own models, the balance and the switching of sources say of themselves. */
export const platformTexts = withBrand({
  defaultAccount: { zh: '默认账户', en: 'Default account' },
  included: { zh: 'Plus 套餐包含', en: 'Included with Plus' },
  needsPlus: { zh: '升级到 Plus 后可用', en: 'Available with Plus' },

  // The balance
  balance: { zh: '余额 {usd}', en: 'Balance {usd}' },
  balanceStale: { zh: '余额 {usd}（可能不是最新）', en: 'Balance {usd} (may be out of date)' },
  balanceFailed: { zh: '余额暂时读不到', en: 'Balance unavailable' },
  balanceLoading: { zh: '余额读取中…', en: 'Loading balance…' },
  editModels: { zh: '编辑我的模型', en: 'Edit your models' },
  noModelSettings: {
    zh: '{brand} 的模型设置还未开放',
    en: '{brand} model settings aren’t available yet',
  },

  // The limits of the plan's models
  limitReached: { zh: '已达到{window}用量上限', en: '{window} limit reached' },
  limitReachedUntil: {
    zh: '已达到{window}用量上限，{time} 恢复',
    en: '{window} limit reached; resets {time}',
  },
  anyWindow: { zh: '', en: 'Usage' },
  staleQuota: {
    zh: '{text}（额度服务暂时读不到，这是上次的结果）',
    en: '{text} (usage limits unavailable right now; showing the last result)',
  },
  unavailable: { zh: '暂时不可用', en: 'Temporarily unavailable' },

  // Choosing the models
  plusDesc: {
    zh: 'Plus 模型随套餐提供。模型选择器的 Plus 里只显示这里选的模型。',
    en: 'Plus models come with your plan. Only the models you pick here show under Plus in the model picker.',
  },
  balanceDesc: {
    zh: '{brand} 是默认账户，按当前登录账户的余额计费。这里选的模型会出现在模型选择器的 Plus 里。',
    en: '{brand} is your default account, billed to the balance of the account you’re signed in with. Models you pick here show under Plus in the model picker.',
  },
  providerFixed: {
    zh: '默认账户的服务商不能更改',
    en: 'The default account’s provider can’t be changed',
  },
  noKeyNeeded: {
    zh: '随当前登录账户，不用填写 API Key',
    en: 'Uses the account you’re signed in with; no API key needed',
  },
  yourModels: { zh: '我的模型', en: 'Your models' },
  catalogFailed: { zh: '读取模型目录失败：', en: 'Couldn’t load the model catalog: ' },
  catalogCount: { zh: '可用 {n} 个 · 已选 {m} 个', en: '{n} available · {m} selected' },
  catalogLoading: { zh: '正在读取模型…', en: 'Loading models…' },
  findModel: { zh: '搜索模型', en: 'Search models' },
  noCatalog: { zh: '没有读到模型目录', en: 'Couldn’t load the model catalog' },
  noModels: { zh: '没有可用的模型', en: 'No models available' },
  planChanged: {
    zh: '套餐已变化，已显示全部模型',
    en: 'Your plan changed, so all its models are shown',
  },
  resetPlus: { zh: '恢复默认', en: 'Reset to default' },
  resetBalance: { zh: '恢复推荐', en: 'Restore recommended' },
} satisfies Record<string, TextTemplate>);

/**
 * Looked up by the quota's limited_window and put in place of {window}, so these are parts of a
 * sentence and not labels. The languages split the words differently: the Chinese template already
 * says 用量, while the English one adds only "limit", so "usage" has to be part of the English
 * entry. "weekly" thus gives 已达到本周用量上限 and "Weekly usage limit reached". A window that has no
 * entry here falls back to anyWindow, which reads "Usage limit reached".
 */
export const quotaWindowTexts: Readonly<Record<string, TextPair>> = {
  daily: { zh: '本日', en: 'Daily usage' },
  weekly: { zh: '本周', en: 'Weekly usage' },
  monthly: { zh: '本月', en: 'Monthly usage' },
};

/** Why the plan's models can't be used. Anything else is "unavailable". */
export const quotaStatusTexts: Readonly<Record<string, TextPair>> = {
  provisioning: { zh: '正在准备，稍后可用', en: 'Getting ready — available soon' },
  no_plan: { zh: '订阅 Plus 后可用', en: 'Available with Plus' },
  exhausted: { zh: '用量已达上限', en: 'Usage limit reached' },
};
