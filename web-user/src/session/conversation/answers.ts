import { lookUp } from '@qd/core/lookUp.ts';
import { selectAnswer, sessionAnswers } from '#app/sessionMemory.ts';
import { getApprovalAnswerer, type ApprovalChoice } from '../approvals/answers/index.ts';
import type { ConversationParts } from './board.ts';

/**
 * Answers a request of the agent, as its card would. Settles when the service has accepted it or has
 * taken too long.
 */
export type AnswerApproval = (approvalId: string, choice: ApprovalChoice) => Promise<void>;

export function createAnswerApproval(
  { app, sessionId }: ConversationParts,
  reloadSession: () => Promise<void>,
): AnswerApproval {
  const { stores } = app;
  return async (approvalId, choice) => {
    const entry = lookUp(stores.approvals.getState().byId, approvalId);
    const approval = entry?.approval ?? { approval_id: approvalId };
    await getApprovalAnswerer(app).answer(sessionId, approval, choice);
    // What somebody else has answered has changed the session as well.
    const result = selectAnswer(sessionId, approvalId)(sessionAnswers(stores).getState());
    if (result?.status === 'conflict') void reloadSession();
  };
}
