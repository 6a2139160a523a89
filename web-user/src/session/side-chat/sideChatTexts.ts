import type { SideChat, SideChatTurn } from '@qd/contracts/sideChat.ts';
import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import type { Translate } from '#kit/text/useT.ts';

export const sideChatTexts = {
  // The pane
  paneLabel: { zh: '临时侧聊', en: 'Temporary side chat' },
  title: { zh: '侧聊', en: 'Side chat' },
  close: { zh: '关闭侧聊', en: 'Close side chat' },
  empty: {
    zh: '侧聊是临时的，关闭应用后即会消失。',
    en: 'Side chats are temporary and disappear when you close the app.',
  },
  inputLabel: { zh: '侧聊消息', en: 'Side chat messages' },
  you: { zh: '你', en: 'You' },
  assistant: { zh: '助理', en: 'Assistant' },
  toolCalls: { zh: '侧聊工具调用', en: 'Side chat tool calls' },
  toolCall: { zh: '工具调用', en: 'Tool call' },
  denied: { zh: '被拒绝', en: 'Denied' },

  // What it may do
  readOnlyShort: { zh: '可读项目文件', en: 'Can read project files' },
  readOnlyLong: {
    zh: '侧聊可以读项目文件、搜索代码，不能改文件、不能运行命令、不能联网',
    en: 'Side chat can read project files and search code. It can’t edit files, run commands, or go online',
  },
  chatOnlyShort: { zh: '纯对话', en: 'Chat only' },
  chatOnlyLong: {
    zh: '侧聊只能对话，不能读取项目文件',
    en: 'Side chat can only chat. It can’t read project files',
  },

  // Where it stands
  opening: { zh: '正在打开侧聊…', en: 'Opening side chat…' },
  thinking: { zh: '正在思考…', en: 'Thinking…' },
  replyFailed: { zh: '未能完成回复。', en: 'Couldn’t complete the reply.' },
  stopped: { zh: '已停止。', en: 'Stopped.' },
  regenerate: { zh: '重新生成', en: 'Try again' },
  expired: { zh: '侧聊已过期。', en: 'Side chat expired.' },
  reopen: { zh: '重新打开', en: 'Open again' },
  busy: {
    zh: '上一条还在回复，等它结束再发',
    en: 'Still replying to the last message. Send again when it’s done',
  },

  // The composer
  placeholder: { zh: '发送消息…', en: 'Send a message…' },
  unavailable: { zh: '侧聊暂不可用', en: 'Side chat isn’t available' },
  sendLabel: { zh: '发送侧聊消息', en: 'Send side chat message' },
  stopLabel: { zh: '停止侧聊回复', en: 'Stop side chat response' },

  // Why it could not be opened, or a message not be sent
  openUnsupported: { zh: '这个对话暂不支持侧聊', en: 'This chat doesn’t support side chat yet' },
  openOutdated: {
    zh: '云主机需要升级后才能使用侧聊',
    en: 'Your cloud server needs an upgrade to use side chat',
  },
  openLimit: {
    zh: '同时打开的侧聊太多了，先关掉一些',
    en: 'Too many side chats open. Close some first',
  },
  openEnvNotReady: {
    zh: '云主机没有运行，开机后才能使用侧聊',
    en: 'Your cloud server isn’t running. Start it to use side chat',
  },
  openFailed: { zh: '侧聊打开失败：{reason}', en: 'Couldn’t open side chat: {reason}' },
  sendFailed: { zh: '发送失败：{reason}', en: 'Couldn’t send: {reason}' },
} satisfies Record<string, TextPair>;

/** Why a reply failed, by the service's code. */
const replyErrorTexts = {
  auth_failed: {
    zh: '模型凭据无效或已失效，请到设置里检查',
    en: 'Model credentials are invalid or expired. Check them in Settings',
  },
  insufficient_balance: {
    zh: '模型额度不足，暂时不能回复',
    en: "Model limit reached. Can't reply right now.",
  },
  subscription_inactive: {
    zh: '个人订阅暂时不可用',
    en: 'Personal subscription is temporarily unavailable',
  },
  model_unavailable: { zh: '这个模型暂时不可用', en: 'This model is temporarily unavailable' },
  context_too_long: { zh: '对话太长，超过了模型的上限', en: 'This chat is too long for the model' },
  rate_limited: { zh: '请求太频繁，稍后重试', en: 'Too many requests. Try again shortly' },
  runner_unavailable: {
    zh: '云主机暂时不可用，稍后重试',
    en: 'Cloud server is temporarily unavailable. Try again shortly',
  },
  timeout: { zh: '回复超时，可以重试', en: 'The reply timed out. You can retry' },
  internal: { zh: '侧聊出错了，可以重试', en: 'Side chat ran into a problem. You can retry' },
  policy_violation: {
    zh: '侧聊尝试了只读之外的操作，已结束这一轮',
    en: 'Side chat tried to do more than read, so this turn was ended',
  },
} satisfies Record<string, TextPair>;

/** Why the reply is missing. The service's own words go first. */
export function sideChatTurnErrorText(
  { error_message, error_code }: Pick<SideChatTurn, 'error_message' | 'error_code'>,
  t: Translate,
): string {
  return (
    error_message || t(lookUp<TextPair>(replyErrorTexts, error_code) ?? replyErrorTexts.internal)
  );
}

const OPEN_REFUSALS: Readonly<Record<string, TextPair>> = {
  side_chat_unsupported: sideChatTexts.openUnsupported,
  runtime_outdated: sideChatTexts.openOutdated,
  side_chat_limit: sideChatTexts.openLimit,
};

export function sideChatOpenErrorText(error: unknown): TextPair {
  const refusal = lookUp(OPEN_REFUSALS, refusalReason(error));
  if (refusal) return refusal;
  if (isApiErrorCode(error, 'ENV_NOT_READY')) return sideChatTexts.openEnvNotReady;
  return formatPair(sideChatTexts.openFailed, { reason: reasonText(error) });
}

export function sideChatSendErrorText(error: unknown): TextPair {
  return formatPair(sideChatTexts.sendFailed, { reason: reasonText(error) });
}

function reasonText(error: unknown): TextPair {
  const { tryAgainLater } = commonWords;
  const { zh, en } = errorTextPair(error);
  return { zh: zh || tryAgainLater.zh, en: en || tryAgainLater.en };
}

/** What the side chat may do, in short and in full. */
export function sideChatPolicyLabel({ tool_policy }: Pick<SideChat, 'tool_policy'>) {
  const { readOnlyShort, readOnlyLong, chatOnlyShort, chatOnlyLong } = sideChatTexts;
  return tool_policy === 'read_only'
    ? { short: readOnlyShort, long: readOnlyLong }
    : { short: chatOnlyShort, long: chatOnlyLong };
}
