import type { ReactNode } from 'react';
import { RowIcon } from '#kit/ui/index.ts';
import './rows.css';

export interface StepRowProps {
  /** Hangs in the gutter. */
  icon: ReactNode;
  /** Stands at the right edge. */
  meta?: ReactNode;
  open: boolean;
  /** Without it there is nothing to open. */
  onToggle?: () => void;
  children: ReactNode;
}

/** The line of one step, which opens what stands behind it. */
export function StepRow({ icon, meta, open, onToggle, children }: StepRowProps) {
  return (
    <button
      type="button"
      className="ar-row"
      aria-expanded={onToggle && open}
      disabled={!onToggle}
      onClick={onToggle}
    >
      <span className="ar-ico">{icon}</span>
      {children}
      {onToggle && <RowIcon name="chev" className="ar-cv" />}
      {meta && <span className="ar-mt">{meta}</span>}
    </button>
  );
}
