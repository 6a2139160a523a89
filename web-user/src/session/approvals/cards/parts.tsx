import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { ReactNode } from 'react';
import './cards.css';

export interface RequestBodyProps {
  sessionId: string;
  approval: ApprovalPayload;
  /** The request has only just come into view: its buttons do nothing yet. */
  hold?: boolean;
}

/** What would be done, word for word. It is never shortened: the user allows all of it. */
export function CommandText({ children }: { children: string }) {
  return <div className="ask-cmd">{children}</div>;
}

export function CardError({ children }: { children: ReactNode }) {
  return children ? (
    <p className="ask-err" role="alert">
      {children}
    </p>
  ) : null;
}
