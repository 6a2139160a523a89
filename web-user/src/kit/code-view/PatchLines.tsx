/*
 * Draws a patch by handing its texts to LineBox, which does the scrolling and copying. The full
 * texts and the shortened ones go in side by side, so a line cut for display is still there whole
 * for copying. The kind of a line becomes its class.
 */
import { useMemo } from 'react';
import { LineBox, type DrawOverLines } from './LineBox.tsx';
import { withoutLongLines } from './lines.ts';

const LINE_HEIGHT = 18;

export interface PatchLine {
  /** `meta` are the lines around the hunks, and remarks inside them. */
  kind: 'meta' | 'hunk' | 'add' | 'del' | 'ctx';
  text: string;
}

export interface PatchLinesProps {
  label: string;
  /** The same list means the same patch. */
  lines: readonly PatchLine[];
  over?: DrawOverLines;
}

/** A patch of any length. */
export function PatchLines({ label, lines, over }: PatchLinesProps) {
  // Memoized because LineBox takes the same list to mean the same text.
  const texts = useMemo(() => lines.map(({ text }) => text), [lines]);
  const shownLines = useMemo(() => withoutLongLines(texts), [texts]);

  return (
    <LineBox
      label={label}
      className="code-patch"
      lines={texts}
      shownLines={shownLines}
      lineHeight={LINE_HEIGHT}
      over={over}
      lineClass={(index) => lines[index]?.kind}
      drawLine={(index) => {
        const text = shownLines[index] ?? '';
        const kind = lines[index]?.kind;
        if (kind === 'meta' || kind === 'hunk') return text;
        // The first character is the sign, set in a span of its own: +foo becomes + and foo.
        return (
          <>
            <span className="code-sign">{text.slice(0, 1)}</span>
            {text.slice(1)}
          </>
        );
      }}
    />
  );
}
