/*
 * Holds the Chinese and English wording for the notices about used-up or disconnected model
 * sources. Words in braces are placeholders that callers fill by name, so both languages of a pair
 * need the same ones. `satisfies` checks every entry to be a pair while keeping the exact keys, so
 * a misspelt key fails to compile.
 */
import type { TextPair } from '@qd/core/text.ts';

export const pausedTexts = {
  later: { zh: '稍后', en: 'Later' },
  otherModel: { zh: '换模型继续', en: 'Use another model' },
  subscription: { zh: '订阅', en: 'Subscription' },
  removedTitle: { zh: '订阅账号已断开', en: 'Subscription account disconnected' },
  removedText: {
    zh: '这个任务使用的订阅账号已断开，请换一个模型继续',
    en: 'The subscription account this task uses was disconnected. Switch to another model to continue',
  },
  limitTitle: { zh: '{name} 额度已用完', en: '{name} usage limit reached' },
  accounts: { zh: '换用的账号', en: 'Account to switch to' },
  noAccounts: {
    zh: '还没有其他 {name} 账号。可以在设置\u00a0· 账户的自带订阅里添加，或换一个模型继续。',
    en: 'No other {name} account yet. Add one under Settings\u00a0· Account\u00a0· Your subscriptions, or continue with another model.',
  },
  automatic: { zh: '之后自动切换', en: 'Switch automatically from now on' },
  automaticTip: {
    zh: '开启后，之后额度用完时按顺序自动换到下一个来源；这一次请在这里手动选择',
    en: 'From now on, when usage runs out we’ll switch to the next source in order. For this time, choose here.',
  },
  automaticOn: {
    zh: '已开启：之后额度用完时自动切换来源',
    en: 'On: we’ll switch sources automatically when usage runs out',
  },
  automaticFailed: {
    zh: '开启自动切换失败：{reason}',
    en: 'Couldn’t turn on automatic switching: {reason}',
  },
  thisAccount: { zh: '换这个账号继续', en: 'Continue with this account' },
  addAccount: { zh: '添加账号', en: 'Add account' },
  switched: {
    zh: '已换到 {name}，任务继续',
    en: 'Switched to {name} — the task continues',
  },
  switchFailed: { zh: '换账号失败：{reason}', en: 'Couldn’t switch accounts: {reason}' },
} satisfies Record<string, TextPair>;

/**
 * The four sentences cover whether the window and the reset time are known, and `quotaDescription`
 * picks among them. `{window}` and `{after}` are themselves filled with pairs from this table: 134
 * minutes become "2h 14m", which then stands in "Resets in about 2h 14m."
 */
export const quotaTexts = {
  fiveHours: { zh: '5 小时额度', en: '5-hour limit' },
  hoursAndMinutes: { zh: '{h} 小时 {m} 分', en: '{h}h {m}m' },
  hours: { zh: '{h} 小时', en: '{h}h' },
  minutes: { zh: '{m} 分钟', en: '{m}m' },
  windowAndTime: {
    zh: '{name} 的 {window}已用完，任务已停止，已做的改动和环境都保留着。约 {after}后恢复。',
    en: '{name} hit its {window}. The task stopped; finished changes and the environment are kept. Resets in about {after}.',
  },
  windowOnly: {
    zh: '{name} 的 {window}已用完，任务已停止，已做的改动和环境都保留着。',
    en: '{name} hit its {window}. The task stopped; finished changes and the environment are kept.',
  },
  timeOnly: {
    zh: '{name} 的额度已用完，任务已停止，已做的改动和环境都保留着。约 {after}后恢复。',
    en: '{name} hit its usage limit. The task stopped; finished changes and the environment are kept. Resets in about {after}.',
  },
  neither: {
    zh: '{name} 的额度已用完，任务已停止，已做的改动和环境都保留着。',
    en: '{name} hit its usage limit. The task stopped; finished changes and the environment are kept.',
  },
} satisfies Record<string, TextPair>;

/**
 * `{name}` in `restored` is the source the session has gone back to, whereas `switched` names both
 * the one left and the one taken.
 */
export const fallbackTexts = {
  exhausted: { zh: '所有来源的额度都用完了', en: 'All your sources have hit their usage limits' },
  restored: {
    zh: '{name} 额度已恢复，已切回',
    en: '{name}’s usage limit has reset. Switched back',
  },
  switched: {
    zh: '{from} 额度已用完，已换用 {to}',
    en: '{from} hit its usage limit. Switched to {to}',
  },
} satisfies Record<string, TextPair>;
