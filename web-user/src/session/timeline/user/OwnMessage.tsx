import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { userRowTexts as texts } from '../userRowTexts.ts';
import './user.css';

/** Something on the user's side of a chat that they haven't typed. */
export function OwnMessage({ children }: { children: ReactNode }) {
  return (
    <div className="tl-user tl-me">
      <MessageHeading />
      <div className="tl-user-b">{children}</div>
    </div>
  );
}

/** How much of a message its heading says. */
const HEADING_MAX = 60;

/** Says who speaks, and leads by ear from turn to turn. */
export function MessageHeading({ text }: { text?: string }) {
  const t = useT();
  return (
    <h2
      className="sr-only"
      data-copy="exclude"
      aria-label={text && t(texts.youSaid, { text: text.slice(0, HEADING_MAX) })}
    >
      {t(texts.you)}
    </h2>
  );
}
