/*
 * Holds the wording of the model menu in Chinese and English, one table for the menu itself and
 * one for the entries within its tabs. Names in braces, such as {h} or {title}, are placeholders
 * filled by name when a pair is formatted, so both languages of a pair need the same ones.
 * `satisfies` checks each value as a pair yet keeps the exact keys, so a misspelt key at a place
 * of use fails to compile.
 */
import type { TextPair } from '@qd/core/text.ts';

export const modelMenuTexts = {
  /** Names the menu. */
  menu: { zh: 'Agent 与模型', en: 'Agent and model' },
  /** Names the button that opens it. */
  button: { zh: 'Agent 与模型：{v}', en: 'Agent and model: {v}' },
  harness: { zh: 'Harness', en: 'Harness' },
  model: { zh: '模型', en: 'Model' },
  tabs: { zh: '模型来源', en: 'Model source' },
  plusModels: { zh: 'Plus 模型', en: 'Plus models' },
  unlock: { zh: '升级 Plus 解锁', en: 'Unlock with Plus' },
  loading: { zh: '正在读取模型…', en: 'Loading models…' },
  choosePlus: { zh: '选择 Plus 模型', en: 'Choose Plus models' },
  editPlus: { zh: '编辑 Plus 模型', en: 'Edit Plus models' },
  editEntry: { zh: '编辑 {title} 的模型', en: 'Edit models for {title}' },
  noSubscriptionModels: {
    zh: '已连接订阅，但当前没有可用模型',
    en: 'Subscription connected, but no models are available right now',
  },
  connectSubscription: { zh: '连接订阅', en: 'Connect subscription' },
  addKey: { zh: '添加 API Key', en: 'Add API key' },
  degraded: {
    zh: '未能读取 Key 的模型列表，暂列同厂商模型',
    en: 'Couldn’t load this key’s models; showing models from the same vendor for now',
  },
  noKeyModels: { zh: '未配置模型', en: 'No configured models' },
  switchAndUse: { zh: '换成 {h} 并使用', en: 'Switch to {h} and use' },
} satisfies Record<string, TextPair>;

/**
 * tabEntries.ts puts some of these inside others: a subscription without provider and plan label
 * gets `yours` and `subscription` within `nameAndPlan`, which reads “Your subscription” in
 * English.
 */
export const tabEntryTexts = {
  yours: { zh: '自带', en: 'Your' },
  withHint: { zh: '{name} · {hint}', en: '{name} · {hint}' },
  nameAndPlan: { zh: '{name} {plan}', en: '{name} {plan}' },
  planUnknown: { zh: '档位未知', en: 'plan unknown' },
  subscription: { zh: '订阅', en: 'subscription' },
  onlyFor: { zh: '仅限 {h}', en: '{h} only' },
  notFor: { zh: '不支持 {h}', en: 'Not for {h}' },
  otherFormat: {
    zh: '接口格式不兼容，{h} 不能用',
    en: 'API format not compatible with {h}',
  },
  harnessUnsupported: {
    zh: '当前 Harness（{h}）不支持该订阅',
    en: '{h} doesn’t support this subscription',
  },
  planNotCovered: { zh: '套餐（{plan}）不在可用范围', en: 'The {plan} plan isn’t covered' },
  thisPlanNotCovered: { zh: '套餐不在可用范围', en: 'This plan isn’t covered' },
  noSubscriptionModels: {
    zh: '当前没有可用于该订阅的模型',
    en: 'No models are available for this subscription yet',
  },
} satisfies Record<string, TextPair>;
