import type { ReactNode } from 'react';
import { classNames } from '#kit/ui/index.ts';
import './AnswerText.css';

export interface AnswerTextProps {
  /** Which chunk of its answer it is. */
  index: number;
  children: ReactNode;
}

/** One chunk of an answer, stored or still being written. Chunks follow each other without a seam. */
export function AnswerText({ index, children }: AnswerTextProps) {
  return <div className={classNames('tl-answer', 'md', index > 0 && 'is-next')}>{children}</div>;
}
