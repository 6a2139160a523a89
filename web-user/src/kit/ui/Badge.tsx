import type { ReactNode } from 'react';
import './Badge.css';

export interface BadgeProps {
  /** One of the kit's tones, or one that a screen's own style sheet draws. */
  tone?: 'neutral' | 'brand' | 'info' | 'success' | 'warning' | 'danger' | (string & {});
  title?: string;
  children: ReactNode;
}

export function Badge({ tone = 'neutral', title, children }: BadgeProps) {
  return (
    <span className={`qd-badge qd-badge--${tone}`} title={title}>
      {children}
    </span>
  );
}
