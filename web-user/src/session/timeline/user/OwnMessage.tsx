import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { userRowTexts as texts } from '../userRowTexts.ts';
import './user.css';

/** Something on the user's side of a chat that they haven't typed. */
export function OwnMessage({ children }: { children: ReactNode }) {
  const t = useT();
  return (
    <div className="tl-user tl-me">
      <span className="sr-only" data-copy="exclude">
        {t(texts.you)}
      </span>
      <div className="tl-user-b">{children}</div>
    </div>
  );
}
