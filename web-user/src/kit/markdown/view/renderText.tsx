import type { Key, ReactNode } from 'react';
import { hasLongWord } from '../../text/longWord.ts';

const PIECE_LENGTH = 10_000;

/** Text. What is no prose but data is set apart, or measuring it would hold up the page for seconds. */
export function renderText(text: string, key: Key): ReactNode {
  if (text.length <= PIECE_LENGTH) {
    if (!hasLongWord(text)) return text;
    return (
      <span key={key} className="long-word">
        {text}
      </span>
    );
  }
  // In boxes of their own, so that those out of sight are not measured at all.
  const pieces = text.match(new RegExp(`[^]{1,${PIECE_LENGTH}}`, 'gu')) ?? [];
  return pieces.map((piece, index) => (
    <span key={`${key}-${index}`} className="long-word md-piece">
      {piece}
    </span>
  ));
}
