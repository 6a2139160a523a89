import type { ReactNode } from 'react';
import { hasLongWord } from '../text/longWord.ts';

export interface AnyTextProps {
  children: ReactNode;
}

/** Words of agents, services and users that fill several lines: safe to show whatever they hold. */
export function AnyText({ children }: AnyTextProps) {
  if (typeof children !== 'string' || !hasLongWord(children)) return children;
  return <span className="long-word">{children}</span>;
}
