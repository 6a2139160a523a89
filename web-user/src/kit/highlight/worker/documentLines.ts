import type { GrammarState } from 'shiki/core';
import type { HighlightLine } from '../highlightLine.ts';
import type { Grammar } from './grammar.ts';

const CHUNK_LINES = 100;

/** A long document, of which only the lines in view are highlighted. */
export interface StoredDocument {
  lines: readonly string[];
  lang?: string;
  /** The grammar's state at the start of every hundredth line, as far as it is known. */
  checkpoints: (GrammarState | undefined)[];
}

export function storeDocument(lines: readonly string[]): StoredDocument {
  return { lines, checkpoints: [undefined] };
}

export interface LinesOptions {
  document: StoredDocument;
  lang: string;
  grammar: Grammar;
  start: number;
  end: number;
  /** Called before each hundred lines. A jump far ahead goes through all lines on its way. */
  onProgress: () => void;
}

/** Highlights the lines from `start` to before `end`, as far as the document has them. */
export function highlightDocumentLines(options: LinesOptions): HighlightLine[] {
  const { document, lang, grammar, onProgress } = options;
  if (document.lang !== lang) {
    document.lang = lang;
    document.checkpoints = [undefined];
  }
  const { lines, checkpoints } = document;
  const start = Math.max(0, Math.min(options.start, lines.length));
  const end = Math.min(options.end, lines.length);

  const result: HighlightLine[] = [];
  let chunk = Math.min(Math.floor(start / CHUNK_LINES), checkpoints.length - 1);
  for (; start < end && chunk * CHUNK_LINES < end; chunk += 1) {
    onProgress();
    const first = chunk * CHUNK_LINES;
    const text = lines.slice(first, first + CHUNK_LINES).join('\n');
    const highlighted = grammar(text, checkpoints[chunk]);
    checkpoints[chunk + 1] ??= highlighted.endState;
    result.push(...highlighted.lines.slice(Math.max(0, start - first), end - first));
  }
  return result;
}
