import type { TextPair } from '@qd/core/text.ts';

/** Words of the session view. */
export const sessionViewTexts = {
  steerFellBack: {
    zh: '当前 Agent 暂不支持插话，已改为排队，本轮结束后发出',
    en: 'This agent can’t steer, so your message is queued and will be sent when this turn ends',
  },
  queuedToSteer: {
    zh: '已改为插话，消息会立即插入当前这一轮',
    en: 'Switched to steer. Your message goes into the current turn now',
  },
  /** The caller appends the error as it is. */
  loadFailed: { zh: '加载会话失败：', en: 'Couldn’t load the session: ' },
  /** While a long session is fetched to be copied. */
  loadingFullHistory: { zh: '正在加载完整对话…', en: 'Loading the full conversation…' },
  retry: { zh: '重试', en: 'Retry' },
  opening: { zh: '正在打开对话…', en: 'Opening chat…' },
  /** In place of the next, while the agent waits for an answer to its request. */
  afterAnswer: { zh: '你回答后发送', en: 'Sent after you answer' },
  placeholder: { zh: '继续补充要求', en: 'Ask for follow-up changes' },
  forkUnsupported: { zh: '这个会话暂不支持分叉', en: 'This session can’t be forked yet' },
  drainSent: { zh: '排队的消息已经发出', en: 'Queued messages already sent' },
  drainFailed: {
    zh: '排队的消息没能接着发出：{err}',
    en: 'Couldn’t send the queued messages: {err}',
  },
  permFailed: { zh: '切换权限失败：{err}', en: 'Couldn’t change permissions: {err}' },
  ucUnsupported: {
    zh: '当前 Agent、来源或模型不支持 Ultracode',
    en: 'The current agent, source or model doesn’t support Ultracode',
  },
  ucFailed: { zh: '切换 Ultracode 失败：{err}', en: 'Couldn’t toggle Ultracode: {err}' },
  switched: { zh: '已切换到 {model}', en: 'Switched to {model}' },
  compactedSwitched: {
    zh: '已压缩对话，切换到 {model}',
    en: 'Compacted the chat and switched to {model}',
  },
  switching: { zh: '正在切换模型', en: 'Switching models' },
  switchBusy: {
    zh: '当前任务正在进行，等这一轮结束后再切换模型',
    en: 'This task is running. Switch models after this turn ends',
  },
  switchFailed: { zh: '切换模型失败：{err}', en: 'Couldn’t switch models: {err}' },
  ucNotClaudeCode: {
    zh: '只有 Claude Code 支持 Ultracode',
    en: 'Only Claude Code supports Ultracode',
  },
  ucCapabilityMissing: {
    zh: '当前环境的 Claude Code 版本不支持 Ultracode',
    en: 'This environment’s Claude Code version doesn’t support Ultracode',
  },
  ucSourceNotEligible: {
    zh: '当前模型来源不支持 Ultracode，换用 Claude 订阅、Plus 或自带 Key',
    en: 'This model source doesn’t support Ultracode. Switch to a Claude subscription, Plus or your own key',
  },
  ucModelNotSelected: {
    zh: '先选定模型才能开启 Ultracode',
    en: 'Pick a model to turn on Ultracode',
  },
  ucEffortsUnknown: {
    zh: '查不到这个模型支持的强度档位，暂不能开启 Ultracode',
    en: 'Couldn’t find this model’s effort levels, so Ultracode can’t be turned on yet',
  },
  ucNoXhigh: {
    zh: '这个模型不支持“超高”强度，不能开启 Ultracode',
    en: 'This model doesn’t support Extra high effort, so Ultracode can’t be turned on',
  },
  running: { zh: '进行中', en: 'Running' },
  needsInput: { zh: '等你处理', en: 'Needs input' },
  closePane: { zh: '关闭窗格', en: 'Close pane' },
} satisfies Record<string, TextPair>;

/** Why Ultracode can't be turned on, by the reason's code. */
export const ultracodeReasonTexts: Readonly<Record<string, TextPair>> = {
  not_claude_code: sessionViewTexts.ucNotClaudeCode,
  capability_missing: sessionViewTexts.ucCapabilityMissing,
  source_not_eligible: sessionViewTexts.ucSourceNotEligible,
  model_not_selected: sessionViewTexts.ucModelNotSelected,
  model_efforts_unknown: sessionViewTexts.ucEffortsUnknown,
  no_xhigh: sessionViewTexts.ucNoXhigh,
};
