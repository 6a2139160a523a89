import { selectAnswer, sessionAnswers } from '#app/sessionMemory.ts';
import type { AppServices } from '#app/appServices.ts';
import { getApprovalAnswerer, type ApprovalChoice } from '../approvals/answers/index.ts';

/**
 * Answers a request of the agent, as its card would. Settles when the service has accepted it or has
 * taken too long.
 */
export type AnswerApproval = (
  approvalId: string,
  decision: ApprovalChoice['decision'],
  answer?: string,
  scope?: ApprovalChoice['scope'],
  answers?: ApprovalChoice['answers'],
) => Promise<void>;

export function createAnswerApproval(
  app: AppServices,
  sessionId: string,
  reloadSession: () => Promise<void>,
): AnswerApproval {
  const { stores } = app;
  return async (approvalId, ...[decision, answer, scope, answers]) => {
    const entry = stores.approvals.getState().byId[approvalId];
    const approval = entry?.approval ?? { approval_id: approvalId };
    const choice = { decision, answer, scope, answers };
    await getApprovalAnswerer(app).answer(sessionId, approval, choice);
    // What somebody else has answered has changed the session as well.
    const result = selectAnswer(sessionId, approvalId)(sessionAnswers(stores).getState());
    if (result?.status === 'conflict') void reloadSession();
  };
}
