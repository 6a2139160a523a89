/*
 * Splits a source text into lines and draws them in LineBox, coloured piece by piece. LineBox
 * reports the lines near the view to colours.show, and this component draws again when the store
 * of colours announces a change.
 */
import { useMemo, useSyncExternalStore } from 'react';
import type { Highlighter } from '../highlight/createHighlighter.ts';
import { HighlightedCode } from '../highlight/HighlightedCode.tsx';
import { colouredLine, createLineColours } from './lineColours.ts';
import { LineBox, type DrawOverLines } from './LineBox.tsx';
import { splitLines, withoutLongLines } from './lines.ts';

const LINE_HEIGHT = 20;

export interface SourceLinesProps {
  label: string;
  text: string;
  /** As `codeLanguageOf` names it. Plain without one. */
  lang?: string;
  highlighter?: Pick<Highlighter, 'lines'>;
  over?: DrawOverLines;
}

/** A source file of any length, with colours where it is looked at. */
export function SourceLines({ label, text, lang = '', highlighter, over }: SourceLinesProps) {
  const lines = useMemo(() => splitLines(text), [text]);
  const shownLines = useMemo(() => withoutLongLines(lines), [lines]);
  // A new text, language or highlighter gets a new store, so colours of the old text can't end up
  // on the new one.
  const colours = useMemo(
    () => createLineColours({ lines: shownLines, lang, highlighter }),
    [shownLines, lang, highlighter],
  );
  const pieces = useSyncExternalStore(colours.subscribe, colours.pieces);

  return (
    <LineBox
      label={label}
      className="code-source"
      lines={lines}
      shownLines={shownLines}
      lineHeight={LINE_HEIGHT}
      over={over}
      drawLine={(index) => {
        const line = colouredLine(pieces, index);
        // A line without colours yet appears as plain text, so nothing waits for the highlighter.
        return line ? <HighlightedCode lines={[line]} /> : shownLines[index];
      }}
      onShow={colours.show}
    />
  );
}
