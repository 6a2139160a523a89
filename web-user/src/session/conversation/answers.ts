import { ApiError, isApiErrorCode } from '@qd/core/api/errors.ts';
import { ANSWER_TIMEOUT_MS } from '@qd/core/domain/conversation.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import type { AppServices } from '#app/appServices.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import type { ConversationBoard } from './board.ts';
import { ANSWER_ERRORS, conversationTexts } from './conversationTexts.ts';

/** For a card with several questions. */
export interface QuestionAnswer {
  question_id: string;
  answers: readonly string[];
}

/**
 * Answers a request of the agent. Settles when the service has accepted it or has taken too long; the
 * card shows what becomes of it, also after that.
 */
export type AnswerApproval = (
  approvalId: string,
  decision: string,
  answer?: string,
  scope?: string,
  answers?: readonly QuestionAnswer[],
) => Promise<void>;

export function createAnswerApproval(
  { api, realtime }: AppServices,
  sessionId: string,
  { dispatch }: Pick<ConversationBoard, 'dispatch'>,
  reloadSession: () => Promise<void>,
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>,
): AnswerApproval {
  return (approvalId, decision, answer, scope, answers) => {
    let hasTimedOut = false;
    const settle = (status: 'done' | 'failed' | 'conflict', error?: string, timedOut?: boolean) =>
      dispatch([{ type: 'answerResult', approvalId, status, error, timedOut }]);

    async function send(): Promise<void> {
      const body = {
        approval_id: approvalId,
        decision,
        answer,
        scope,
        ...(answers && { answers }),
      };
      try {
        // The service takes each answer once, so an attempt whose answer got lost may be repeated.
        await api.call('session.AnswerApproval', body, { idempotencyKey: approvalId, retry: true });
        settle('done');
      } catch (error) {
        if (isApiErrorCode(error, 'CONFLICT')) {
          settle('conflict', translate(conversationTexts.answerStale));
          void realtime.resync(sessionId);
          void reloadSession();
        } else if (!hasTimedOut) {
          settle('failed', answerErrorText(error));
        }
      }
    }

    dispatch([{ type: 'answer', approvalId, decision, answer, scope }]);
    return new Promise((resolve) => {
      const timer = scheduler.setTimeout(() => {
        hasTimedOut = true;
        settle('failed', translate(conversationTexts.answerTimeout), true);
        resolve();
      }, ANSWER_TIMEOUT_MS);
      void send().finally(() => {
        scheduler.clearTimeout(timer);
        resolve();
      });
    });
  };
}

function answerErrorText(error: unknown): string {
  const details = error instanceof ApiError ? error.body?.details : undefined;
  const known = lookUp(ANSWER_ERRORS, details?.reason);
  return known ? translate(known) : uiErrorText(error);
}
