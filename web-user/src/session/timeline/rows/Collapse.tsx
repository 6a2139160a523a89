import type { ReactNode } from 'react';
import './rows.css';

export interface CollapseProps {
  open: boolean;
  children: ReactNode;
}

/** A region that opens and closes below its row. Closed, it can't be reached. */
export function Collapse({ open, children }: CollapseProps) {
  return (
    <div className="qd-cl" inert={!open} aria-hidden={!open}>
      <div>{children}</div>
    </div>
  );
}
