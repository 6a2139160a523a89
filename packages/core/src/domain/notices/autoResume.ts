import type { TextPair } from '../../text.ts';
import type { MessagePayload } from '../events/sessionEvent.ts';

/** Begins the ids of messages by which the service goes on with a task. It takes none from clients. */
const AUTO_RESUME_ID_PREFIX = 'qd_auto_resume_';
const LIMIT_CONTINUE_ID_PREFIX = 'qd_limit_continue_';

/** Labels a continuation that carries no note of its own. */
export const AUTO_RESUME_SWITCH_MSG: TextPair = {
  zh: '已换用新的模型来源，已自动继续',
  en: 'Switched to a new model source and continued automatically',
};

/** The message that goes on with a task after a usage limit stopped it. */
export const LIMIT_CONTINUE_PROMPT_MSG: TextPair = {
  zh: '上一轮因模型用量限制中断。请继续刚才被打断的任务，接着没做完的部分做，不要从头重做已完成的步骤',
  en: 'The previous turn stopped because of a model usage limit. Please continue the interrupted task from where it stopped; do not redo steps that are already done',
};

const USAGE_LIMIT_CODES: ReadonlySet<string> = new Set([
  'quota_exhausted',
  'rate_limited',
  'rate_limit',
  'rate_limit_exceeded',
  'usage_limit',
  'usage_limit_exceeded',
]);
const USAGE_LIMIT_TEXT =
  /hit your[^.\n]{0,40}limit|usage limit|rate[ _-]?limit|额度已?用完|用量(?:已达)?(?:上限|限制)|限流/i;

export function isAutoResumeId(clientMsgId: string | undefined): boolean {
  if (clientMsgId === undefined) return false;
  return (
    clientMsgId.startsWith(AUTO_RESUME_ID_PREFIX) ||
    clientMsgId.startsWith(LIMIT_CONTINUE_ID_PREFIX)
  );
}

/** Whether the service or the app sent a user message by itself. Such messages are not shown. */
export function isAutoResumeMessage(message: MessagePayload): boolean {
  return (
    Boolean(message.auto_resume) ||
    message.trigger === 'subagents' ||
    isAutoResumeId(message.clientMsgId)
  );
}

/** The client message id for `LIMIT_CONTINUE_PROMPT_MSG`. */
export function limitContinueId(nowMs: number): string {
  return `${LIMIT_CONTINUE_ID_PREFIX}${nowMs}`;
}

/** Whether an error means that a model's usage limit is reached, so that the task can go on later. */
export function isUsageLimitStop({ code, text }: { code?: string; text?: string }): boolean {
  return USAGE_LIMIT_CODES.has(code ?? '') || USAGE_LIMIT_TEXT.test(text ?? '');
}
