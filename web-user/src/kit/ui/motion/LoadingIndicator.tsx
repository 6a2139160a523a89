import type { CSSProperties } from 'react';
import { classNames } from '../classNames.ts';
import './LoadingIndicator.css';
import { Shimmer } from './Shimmer.tsx';
import { Status } from '../Status.tsx';

// The wave starts in the middle of the left edge and runs to the right, the outer rows one step
// behind.
const PIXEL_STEPS = [1, 2, 3, 0, 1, 2, 1, 2, 3];

export interface LoadingIndicatorProps {
  label: string;
  /** Stands in the middle of its container. */
  fill?: boolean;
  className?: string;
}

/** Says what a page, pane or list waits for. */
export function LoadingIndicator({ label, fill, className }: LoadingIndicatorProps) {
  return (
    <Status
      as="div"
      isLoading
      className={classNames('qd-loading', fill && 'qd-loading--fill', className)}
    >
      <Pixels />
      <span className="qd-shim">
        <Shimmer text={label} />
      </span>
    </Status>
  );
}

export function Pixels({ className }: { className?: string }) {
  return (
    <span className={classNames('qd-pixel', className)} aria-hidden>
      {PIXEL_STEPS.map((step, cell) => (
        <i key={cell} style={{ '--tv-pixel-index': step } as CSSProperties} />
      ))}
    </span>
  );
}
