import { useEffect, useState } from 'react';
import { useSettled } from '#kit/ui/index.ts';
import { findMatches, isSameMatch, type FindMatch } from './findMatches.ts';
import type { FindTarget } from './findTarget.ts';

export interface Matches {
  matches: readonly FindMatch[];
  /** All rows have been searched. */
  isComplete: boolean;
}

/** Typing pauses for this long before the search begins. */
const DELAY_MS = 120;
const NOTHING: Matches = { matches: [], isComplete: false };

/** The matches of a query, and again whenever the rows change. */
export function useMatches(target: FindTarget, query: string): Matches {
  const settledQuery = useSettled(query, DELAY_MS);
  const [found, setFound] = useState({ query: '', ...NOTHING });

  useEffect(() => {
    if (settledQuery === '') return undefined;
    const search = new AbortController();
    const { signal } = search;
    const show = (matches: readonly FindMatch[], isComplete: boolean) => {
      if (signal.aborted) return;
      setFound((shown) => {
        // A search that is repeated for new rows takes nothing away before its end. Older rows come
        // first, and until it has passed them it knows of none of the matches that the user sees.
        const last = shown.query === settledQuery ? shown.matches.at(-1) : undefined;
        const isLess = last && !matches.some((match) => isSameMatch(match, last));
        return isLess && !isComplete ? shown : { query: settledQuery, matches, isComplete };
      });
    };
    const onProgress = (matches: readonly FindMatch[]) => show(matches, false);
    void findMatches(target, settledQuery, { signal, onProgress }).then((matches) =>
      show(matches, true),
    );
    return () => search.abort();
  }, [target, settledQuery]);

  return found.query === query ? found : NOTHING;
}
