import type { ReactNode } from 'react';
import { hasLongWord } from '../text/longWord.ts';
import { markUnseen } from '../text/unseen.ts';

export interface AnyTextProps {
  children: ReactNode;
}

/** Words of agents, services and users, safe to show whatever they hold: nothing in them is hidden. */
export function AnyText({ children }: AnyTextProps) {
  if (typeof children !== 'string') return children;
  const text = markUnseen(children);
  return hasLongWord(text) ? <span className="long-word">{text}</span> : text;
}
