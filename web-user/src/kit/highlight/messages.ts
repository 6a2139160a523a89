import type { HighlightLine } from './highlightLine.ts';

// What the page and the highlighting worker say to each other.

export type ToHighlightWorker = CodeRequest | LinesRequest | HighlightNotice;

/** Highlight a whole piece of code. */
export interface CodeRequest {
  t: 'code';
  id: number;
  /** Names the caller: a newer request under the same key takes the place of this one. */
  key: string;
  lang: string;
  code: string;
}

/** Highlight the lines from `start` to before `end` of a stored document. */
export interface LinesRequest {
  t: 'lines';
  id: number;
  doc: number;
  lang: string;
  start: number;
  end: number;
}

/** What the worker takes note of without an answer. */
export type HighlightNotice =
  | { t: 'cancel'; key: string }
  | { t: 'doc'; doc: number; lines: readonly string[] }
  | { t: 'drop'; doc: number };

export type FromHighlightWorker =
  /** The worker is busy with this request. */
  { t: 'start'; id: number } | { t: 'res'; id: number; lines: HighlightLine[] | null };
