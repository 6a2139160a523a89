import type { FindTarget } from './findTarget.ts';
import { foldCase, occurrencesOf } from './occurrences.ts';

export interface FindMatch {
  /** Names the row while others come and go, and its index changes. */
  rowKey: string;
  /** Counts the matches before it in the same row. */
  occurrence: number;
}

export function isSameMatch(a: FindMatch, b: FindMatch): boolean {
  return a.rowKey === b.rowKey && a.occurrence === b.occurrence;
}

export const MAX_MATCHES = 2000;
/** How long the search may keep the page from doing anything else. */
const SLICE_MS = 12;

export interface FindOptions {
  signal: AbortSignal;
  /** Told of the matches so far, whenever the search makes a pause. */
  onProgress: (matches: readonly FindMatch[]) => void;
}

/**
 * Looks through all rows in order. Reading the Markdown of a long session for the first time takes
 * seconds, so the search works in short slices. What it gives after an abort is incomplete.
 */
export async function findMatches(
  { keys, textAt }: Pick<FindTarget, 'keys' | 'textAt'>,
  query: string,
  { signal, onProgress }: FindOptions,
): Promise<readonly FindMatch[]> {
  const needle = foldCase(query.trim());
  const matches: FindMatch[] = [];
  if (needle === '') return matches;

  let pauseAt = performance.now() + SLICE_MS;
  for (const [index, rowKey] of keys.entries()) {
    if (performance.now() > pauseAt) {
      onProgress([...matches]);
      await new Promise((resolve) => setTimeout(resolve));
      if (signal.aborted) return matches;
      pauseAt = performance.now() + SLICE_MS;
    }
    let occurrence = 0;
    for (const _at of occurrencesOf(needle, foldCase(textAt(index)))) {
      matches.push({ rowKey, occurrence });
      if (matches.length === MAX_MATCHES) return matches;
      occurrence += 1;
    }
  }
  return matches;
}
