import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { type TextPair, withoutStop } from '@qd/core/text.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import type { Translate } from '#kit/text/useT.ts';
import { approvalCardTexts as texts } from '../cardTexts.ts';

/** Why the service refused the answers to a card's questions, by its reason code. */
const REFUSALS: Readonly<Record<string, TextPair>> = {
  unknown_question: texts.reasonUnknownQuestion,
  too_many_answers: texts.reasonTooMany,
  not_an_option: texts.reasonNotOption,
};

/** Why an answer failed that may be given again, in the language of the moment. */
export function approvalAnswerErrorText(error: unknown): string {
  if (isApiErrorCode(error, 'CONFLICT')) return translate(texts.deviceOffline);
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
    ? t(texts.answerTimedOut)
    : t(texts.answerFailed, { error: withoutStop(answer.error ?? '') });
}
