import type { FindTarget } from './findTarget.ts';
import { foldCase, occurrencesOf } from './occurrences.ts';

// Matches are painted as named highlights, which change nothing in the page. All transcripts on screen
// share the two names, each with ranges of its own.

const NAMES = { all: 'qd-find', current: 'qd-find-current' } as const;
const MAX_RANGES = 1000;

/** The match on which the user is, by the index of its row. -1: there is none. */
export interface CurrentMatch {
  index: number;
  occurrence: number;
}

type PaintTarget = Pick<FindTarget, 'container' | 'textAt'>;

export interface FindPaint {
  /**
   * Paints what is in the page now, in place of what this paint had painted. Returns where the current
   * match is.
   */
  paint: (target: PaintTarget, query: string, current: CurrentMatch) => Range | undefined;
  clear: () => void;
}

export function createFindPaint(): FindPaint {
  let painted: { name: string; range: Range }[] = [];
  let place: HTMLElement | undefined;

  function clear(): void {
    for (const { name, range } of painted) CSS.highlights.get(name)?.delete(range);
    painted = [];
    place?.removeAttribute('data-found');
  }

  return {
    clear,
    paint(target, query, current) {
      clear();
      if (!('highlights' in CSS)) return undefined;
      const { all, marked } = rangesIn(target, foldCase(query.trim()), current);
      painted = all.map((range) => ({ name: NAMES.all, range }));
      if (marked) painted.push({ name: NAMES.current, range: marked });
      for (const { name, range } of painted) highlightOf(name).add(range);
      place = target.container;
      place.toggleAttribute('data-found', painted.length > 0);
      return marked;
    },
  };
}

function highlightOf(name: string): Highlight {
  const highlight = CSS.highlights.get(name) ?? new Highlight();
  // Where both lie, the current match shows.
  highlight.priority = name === NAMES.current ? 1 : 0;
  CSS.highlights.set(name, highlight);
  return highlight;
}

/** A match across two text nodes has no range, except in a line of code. */
function rangesIn({ container, textAt }: PaintTarget, needle: string, current: CurrentMatch) {
  const all: Range[] = [];
  let marked: Range | undefined;
  if (needle === '') return { all, marked };

  for (const row of container.querySelectorAll<HTMLElement>('[data-index]')) {
    // What else stands in a row, such as the name of a step, is neither searched nor counted.
    if (!foldCase(textAt(Number(row.dataset.index))).includes(needle)) continue;
    const ranges = rangesInRow(row, needle, MAX_RANGES - all.length);
    all.push(...ranges);
    if (row.dataset.index === `${current.index}`) {
      marked = ranges[current.occurrence] ?? ranges[0];
    }
    if (all.length >= MAX_RANGES) break;
  }
  return { all, marked };
}

function rangesInRow(row: HTMLElement, needle: string, max: number): Range[] {
  const nodes = textNodes(row);
  // The colours of a line of code cut it into many, which are one text all the same.
  const texts = row.dataset.line === undefined ? nodes.map((node) => [node]) : [nodes];

  const ranges: Range[] = [];
  for (const parts of texts) {
    for (const at of occurrencesOf(needle, foldCase(parts.map(({ data }) => data).join('')))) {
      if (ranges.length === max) return ranges;
      const range = new Range();
      range.setStart(...placeIn(parts, at));
      range.setEnd(...placeIn(parts, at + needle.length - 1, 1));
      ranges.push(range);
    }
  }
  return ranges;
}

/** All that can be read in an element. */
export function textNodes(element: Element): Text[] {
  const nodes: Text[] = [];
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    if (!node.parentElement?.closest('.sr-only')) nodes.push(node);
  }
  return nodes;
}

/** The node that has a character of the whole, and where it stands there. */
function placeIn(parts: readonly Text[], at: number, behind = 0): [Text, number] {
  let start = 0;
  for (const part of parts) {
    if (at < start + part.length) return [part, at - start + behind];
    start += part.length;
  }
  throw new RangeError('Behind the end of the text');
}
