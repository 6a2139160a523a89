import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { selectAnswer, sessionAnswers } from '#app/sessionMemory.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { answerFailureText, getApprovalAnswerer, type ApprovalChoice } from './answers/index.ts';
import { holdApprovalKeys } from './approvalKeys.ts';

export interface Answering {
  /** The user's answer so far. */
  given: LocalAnswer | undefined;
  /** Nothing can be answered: that has been done, here or elsewhere, or the session is archived. */
  isClosed: boolean;
  /** Why the last answer didn't arrive, or came too late. */
  error: string | undefined;
  /** Does nothing while closed. Resolves to whether the request is over, or may be answered again. */
  answer: (choice: ApprovalChoice) => Promise<boolean>;
}

/** What every card knows of its request, and the way to answer it. */
export function useAnswering(sessionId: string, approval: ApprovalPayload): Answering {
  const t = useT();
  const app = useAppServices();
  const answers = sessionAnswers(app.stores);
  const select = selectAnswer(sessionId, approval.approval_id);
  const given = useStore(answers, select);
  const isArchived = useStore(
    app.stores.sessions,
    ({ byId }) => byId.get(sessionId)?.state === 'archived',
  );
  const isClosed = isArchived || (given !== undefined && given.status !== 'failed');

  return {
    given,
    isClosed,
    error: given?.status === 'conflict' ? given.error : answerFailureText(given, t),
    async answer(choice) {
      if (isClosed) return false;
      holdApprovalKeys();
      await getApprovalAnswerer(app).answer(sessionId, approval, choice);
      return select(answers.getState())?.status !== 'failed';
    },
  };
}
