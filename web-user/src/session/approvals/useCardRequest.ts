import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { isDockKind } from './askModel.ts';
import { useOpenRequests } from './useOpenRequests.ts';

const isCard = (approval: ApprovalPayload) => !isDockKind(approval, true);

/** The id of the first request that waits in the transcript, and not above the composer. */
export function useCardRequest(sessionId: string): string | undefined {
  return useOpenRequests(sessionId, isCard)[0]?.approval_id;
}
