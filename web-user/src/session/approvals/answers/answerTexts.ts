import { ApiError, isApiErrorCode } from '@qd/core/api/errors.ts';
import type { LocalAnswer } from '@qd/core/domain/timelineItem.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import type { Translate } from '#kit/text/useT.ts';

export const answerTexts = {
  expired: { zh: '访问请求已过期，未授权', en: 'Access request expired; access was not granted' },
  otherDevice: { zh: '已在其他设备处理', en: 'Handled on another device' },
  deviceOffline: {
    zh: '运行这个任务的设备不在线，等它上线后重试，或把任务交回云端',
    en: 'The device running this task is offline. Retry when it’s back online, or hand the task back to the cloud.',
  },
  timedOut: { zh: '答复超时，可重试', en: 'Reply timed out. You can retry.' },
  failed: { zh: '答复失败：{error}，可重试', en: 'Reply failed: {error}. You can retry.' },
} satisfies Record<string, TextPair>;

/** Why the service refused the answers to a card's questions, by its reason code. */
const REFUSALS: Readonly<Record<string, TextPair>> = {
  unknown_question: {
    zh: '有题目已不在这张卡里（可能已在别处答过），请刷新后再答',
    en: 'Some questions are no longer on this card (they may have been answered elsewhere). Refresh and answer again.',
  },
  too_many_answers: {
    zh: '单选题只能选一项，请改一下再发送',
    en: 'Single-choice questions take one answer. Fix it and send again.',
  },
  not_an_option: {
    zh: '有题目只能从给出的选项里选，不能自己填写',
    en: 'Some questions only accept the given options, not your own answer.',
  },
};

export function refusalReason(error: unknown): unknown {
  return error instanceof ApiError ? error.body?.details?.reason : undefined;
}

/** Why an answer failed that may be given again, in the language of the moment. */
export function approvalAnswerErrorText(error: unknown): string {
  if (isApiErrorCode(error, 'CONFLICT')) return translate(answerTexts.deviceOffline);
  const known = lookUp(REFUSALS, refusalReason(error));
  return known ? translate(known) : uiErrorText(error);
}

/** What a card says above its buttons after an answer that failed. */
export function answerFailureText(
  answer: LocalAnswer | undefined,
  t: Translate,
): string | undefined {
  if (answer?.status !== 'failed') return undefined;
  return answer.timedOut
    ? t(answerTexts.timedOut)
    : t(answerTexts.failed, { error: answer.error ?? '' });
}
