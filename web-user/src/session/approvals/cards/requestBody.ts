import type { ApprovalPayload } from '@qd/contracts/approval.ts';

export interface RequestBodyProps {
  sessionId: string;
  approval: ApprovalPayload;
}
