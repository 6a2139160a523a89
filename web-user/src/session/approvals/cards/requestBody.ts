import type { ApprovalPayload } from '@qd/contracts/approval.ts';

export interface RequestBodyProps {
  sessionId: string;
  approval: ApprovalPayload;
  /** The request has only just come into view: its buttons do nothing yet. */
  hold?: boolean;
}
