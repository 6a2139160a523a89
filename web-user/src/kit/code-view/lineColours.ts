import { createListeners } from '@qd/core/listeners.ts';
import type { Highlighter } from '../highlight/createHighlighter.ts';
import type { HighlightLine } from '../highlight/highlightLine.ts';

/** How many lines are asked for at once. The highlighter works in hundreds too. */
const PIECE_LINES = 100;

type Pieces = ReadonlyMap<number, readonly (HighlightLine | null)[]>;

export interface LineColoursOptions {
  /** The same list means the same text. */
  lines: readonly string[];
  lang: string;
  highlighter: Pick<Highlighter, 'lines'> | undefined;
}

/**
 * The colours of a text's lines, as far as they have come into view. One piece is asked for at a time:
 * whoever scrolls through a long text then waits for the lines in view, not for all on the way.
 */
export function createLineColours({ lines, lang, highlighter }: LineColoursOptions) {
  const changes = createListeners<void>();
  let pieces: Pieces = new Map();
  let view = { start: 0, end: 0 };
  let isAsking = false;

  function missingPiece(): number | undefined {
    const first = Math.floor(view.start / PIECE_LINES);
    for (let piece = first; piece * PIECE_LINES < view.end; piece += 1) {
      if (!pieces.has(piece)) return piece;
    }
    return undefined;
  }

  async function askForView(): Promise<void> {
    if (!highlighter || !lang || isAsking) return;
    isAsking = true;
    for (let piece = missingPiece(); piece !== undefined; piece = missingPiece()) {
      const start = piece * PIECE_LINES;
      const end = Math.min(start + PIECE_LINES, lines.length);
      const answer = await highlighter.lines(lines, lang, { start, end });
      pieces = new Map(pieces).set(piece, answer);
      changes.emit();
    }
    isAsking = false;
  }

  /** Tells which lines are in view, from `start` to before `end`. */
  function show(start: number, end: number): void {
    view = { start, end };
    void askForView();
  }

  return {
    show,
    /** Another map after each change. */
    pieces: () => pieces,
    subscribe: changes.add,
  };
}

/** Null while a line is plain. */
export function colouredLine(pieces: Pieces, index: number): HighlightLine | null {
  return pieces.get(Math.floor(index / PIECE_LINES))?.[index % PIECE_LINES] ?? null;
}
