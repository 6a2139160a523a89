import type { TextPair } from '@qd/core/text.ts';

export const switchTexts = {
  harnessFixed: {
    zh: '本任务的 Harness 已固定，换用请新建任务',
    en: 'This task’s harness is fixed — start a new task to use another',
  },
  otherHarness: { zh: '用其他 Harness 新建任务', en: 'New task with another harness' },
  legacyKey: {
    zh: '使用自带 API Key：{models}，不能在这里切换',
    en: 'Using your own API key: {models} — can’t switch here',
  },
  effortFixed: { zh: '当前模型不支持调节智力', en: 'This model doesn’t support adjusting effort' },
  allFixed: {
    zh: '任务内 Agent、模型与智力以新建时为准，不能切换',
    en: 'The agent, model and effort are set when the task is created and can’t be changed',
  },
} satisfies Record<string, TextPair>;

export const switchConfirmTexts = {
  label: { zh: '确认切换模型', en: 'Confirm model switch' },
  title: { zh: '切换到 {to}？', en: 'Switch to {to}?' },
  text: {
    zh: '当前对话会先压缩成摘要，再由 {to}（{src}）接着做。较早的细节可能不再保留，Harness 不变。',
    en: 'This chat is compacted into a summary first, then {to} ({src}) picks it up. Earlier details may be lost; the harness stays the same.',
  },
  tokens: {
    zh: '当前已用 {used} 上下文，超过 {to} 窗口（{win}）的 80%，所以需要先压缩。',
    en: '{used} of context is in use, over 80% of {to}’s window ({win}), so it needs to be compacted first.',
  },
  effort: { zh: '切换后强度：{e}', en: 'Effort after switching: {e}' },
  confirm: { zh: '压缩并切换', en: 'Compact and switch' },
} satisfies Record<string, TextPair>;
