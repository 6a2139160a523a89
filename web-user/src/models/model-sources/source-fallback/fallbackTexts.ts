/*
 * Holds the Chinese and English wording for the switches that let a turn go on with another
 * source. Two tables share the shape `FallbackTexts`, so one view can draw either switch; the
 * third serves the settings row and has entries of its own. Words in braces are placeholders, and
 * their names must be the same in both languages and in the code that fills them.
 */
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/** What a switch says that lets a turn go on with another source. */
export interface FallbackTexts {
  /**
   * The short text that is visible beside the switch.
   */
  caption: TextTemplate;
  /**
   * Passed to the switch as its label, and more explicit than the caption.
   */
  label: TextTemplate;
  /**
   * Takes precedence over the other two tips: without a key the switch is disabled and shown as
   * off, even if the stored setting is on.
   */
  tipNoKey: TextTemplate;
  tipOn: TextTemplate;
  tipOff: TextTemplate;
  /**
   * This and `turnedOff` are pushed as a toast once the service has accepted the change, not when
   * the user clicks.
   */
  turnedOn: TextTemplate;
  turnedOff: TextTemplate;
}

/**
 * Shared by both key switches, which works because it does not mention what the turn would
 * otherwise have used.
 */
const keysStop = {
  zh: '已关闭：自带 Key 失败时直接报错',
  en: 'Off: key failures stop with an error',
};

/**
 * Has no texts for a question, since this switch turns on without a confirmation.
 */
export const plusFallbackTexts: FallbackTexts = {
  caption: { zh: 'Key 失败时改用 Plus 模型', en: 'Fall back to Plus models' },
  label: {
    zh: '自带 Key 失败时改用 Plus 模型',
    en: 'Fall back to Plus models when your key fails',
  },
  tipNoKey: {
    zh: '自带 Key 调用失败时，本轮改用 Plus 模型继续。先添加 API Key 才能开启。',
    en: 'If your key fails, the turn continues on Plus models. Add an API key to turn this on.',
  },
  tipOn: {
    zh: '已开启：自带 Key 调用失败（限流或 Key 失效）时，本轮改用 Plus 模型继续。',
    en: 'On: if your key fails (rate limited or invalid), the turn continues on Plus models.',
  },
  tipOff: {
    zh: '已关闭：自带 Key 调用失败时本轮直接报错，不改用 Plus 模型。',
    en: 'Off: if your key fails, the turn stops with an error and doesn’t switch to Plus models.',
  },
  turnedOn: {
    zh: '已开启：自带 Key 失败时改用 Plus 模型',
    en: 'On: falls back to Plus models',
  },
  turnedOff: keysStop,
};

/**
 * Goes through `withBrand` because its wording contains `{brand}`. `satisfies` checks that nothing
 * from `FallbackTexts` is lacking, yet keeps `askTitle` and `askDesc` in the type, which the
 * confirmation needs. An annotation with `FallbackTexts` would hide them. The texts that lead to
 * turning it on mention the charge, so keep that when rewording.
 */
export const balanceFallbackTexts = withBrand({
  caption: { zh: 'Key 失败时用余额', en: 'Fall back to balance' },
  label: {
    zh: '自带 Key 失败时改用 {brand} 余额',
    en: 'Fall back to your {brand} balance when your key fails',
  },
  tipNoKey: {
    zh: '自带 Key 调用失败时，本轮改用 {brand} 余额继续。先添加 API Key 才能开启。',
    en: 'If your key fails, the turn continues on your {brand} balance. Add an API key to turn this on.',
  },
  tipOn: {
    zh: '已开启：自带 Key 调用失败（额度用尽、限流或 Key 失效）时，本轮改用 {brand} 余额继续，按平台价格扣费。',
    en: 'On: if your key fails (usage limit reached, rate limited or invalid), the turn continues on your {brand} balance at platform prices.',
  },
  tipOff: {
    zh: '已关闭：自带 Key 调用失败时本轮直接报错，不使用、也不扣 {brand} 余额。开启后改用余额继续，按平台价格扣费。',
    en: 'Off: if your key fails, the turn stops with an error and your balance isn’t used. Turn on to continue on your {brand} balance at platform prices.',
  },
  turnedOn: {
    zh: '已开启：自带 Key 失败时改用 {brand} 余额',
    en: 'On: falls back to your {brand} balance',
  },
  turnedOff: keysStop,
  askTitle: {
    zh: '失败时改用 {brand} 余额？',
    en: 'Fall back to your {brand} balance?',
  },
  askDesc: {
    zh: '开启后，自带 Key 调用失败时本轮会改用 {brand} 余额继续，按平台价格从余额扣费。随时可以关闭。',
    en: 'When your key fails, the turn continues on your {brand} balance and is charged at platform prices. You can turn this off any time.',
  },
} satisfies FallbackTexts & Record<string, TextTemplate>);

/**
 * Not a `FallbackTexts`, but it has the `turnedOn` and `turnedOff` that `useFallbackSwitch` asks
 * for. `rule` is translated first and then put into `fixedOrder` and `askDesc`, so its wording has
 * to fit inside both sentences. `harnessOrder` is filled once per harness, for example with
 * `Subscription → BYOK → Plus` as its `{order}`.
 */
export const sourceFallbackTexts = {
  title: { zh: '额度用尽时自动切换来源', en: 'Switch sources when usage runs out' },
  tipOn: {
    zh: '已开启：当前来源额度用完时，按顺序换到下一个来源并继续这一轮，不用重发；原来的来源额度恢复后自动切回。订阅只用于匹配的 Harness。',
    en: 'On: when a source hits its usage limit, the turn continues on the next source in order — no need to resend. We switch back once the original source resets. Subscriptions only work with their matching harness.',
  },
  tipOff: {
    zh: '已关闭：当前来源额度用完时任务停下，由你手动换账号或模型继续。',
    en: 'Off: when a source hits its usage limit, the task stops and you choose another account or model.',
  },
  harnessOrder: { zh: '{h}：{order}', en: '{h}: {order}' },
  fixedOrder: {
    zh: '顺序：{rule}，订阅只用于匹配的 Harness',
    en: 'Order: {rule}. Subscriptions only work with their matching harness.',
  },
  rule: { zh: '订阅 → 自带 Key → Plus', en: 'Subscriptions → your keys → Plus' },
  subscription: { zh: '订阅', en: 'Subscription' },
  askTitle: { zh: '开启自动切换来源？', en: 'Switch sources automatically?' },
  askDesc: {
    zh: '开启后，当前来源额度用完时，按「{order}」的顺序换到下一个来源并继续这一轮，不用重发。订阅只用于匹配的 Harness。随时可以关闭。',
    en: 'When a source hits its usage limit, the turn continues on the next source in this order: {order}. No need to resend. Subscriptions only work with their matching harness. You can turn this off any time.',
  },
  turnedOn: {
    zh: '已开启：额度用尽时自动切换来源',
    en: 'On: switches sources when usage runs out',
  },
  turnedOff: {
    zh: '已关闭：额度用尽时任务停下，由你手动切换',
    en: 'Off: tasks stop when usage runs out',
  },
} satisfies Record<string, TextPair>;
