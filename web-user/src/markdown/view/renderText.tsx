import type { Key, ReactNode } from 'react';

/** Not counting Chinese, which needs no blanks. */
const LONG_WORD = /[^\s\u2E80-\uFFFF]{300}/;
const PIECE_LENGTH = 10_000;

/** Text. What is no prose but data is set apart, or measuring it would hold up the page for seconds. */
export function renderText(text: string, key: Key): ReactNode {
  if (text.length <= PIECE_LENGTH) {
    if (!hasLongWord(text)) return text;
    return (
      <span key={key} className="md-data">
        {text}
      </span>
    );
  }
  // In boxes of their own, so that those out of sight are not measured at all.
  const pieces = text.match(new RegExp(`[^]{1,${PIECE_LENGTH}}`, 'gu')) ?? [];
  return pieces.map((piece, index) => (
    <span key={`${key}-${index}`} className="md-data md-piece">
      {piece}
    </span>
  ));
}

export function hasLongWord(text: string): boolean {
  return LONG_WORD.test(text);
}
