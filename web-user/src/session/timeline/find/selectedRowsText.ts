import type { FindTarget } from '#app/find/index.ts';
import { rangeText } from './rangeText.ts';

/** In rows. */
const LONG_SELECTION = 1000;

/**
 * The selected text where rows between its two ends aren't in the page. Nothing where the browser's
 * own copy has everything.
 */
export function selectedRowsText(
  { container, keys, textAt }: FindTarget,
  selection: Selection | null,
): string | undefined {
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return undefined;

  const range = selection.getRangeAt(0);
  const first = rowAround(range.startContainer, container);
  const last = rowAround(range.endContainer, container);
  if (!first && range.startContainer !== container) return undefined;
  if (!last && range.endContainer !== container) return undefined;

  // An end in the container itself stands before or behind all rows.
  const from = first ? Number(first.dataset.index) : -1;
  const to = last ? Number(last.dataset.index) : keys.length;
  const between = Array.from({ length: Math.max(0, to - from - 1) }, (_, at) => from + 1 + at);
  const drawn = new Set(
    Array.from(container.querySelectorAll<HTMLElement>('[data-index]'), ({ dataset }) =>
      Number(dataset.index),
    ),
  );
  if (between.every((index) => drawn.has(index))) return undefined;

  // To read the Markdown of a whole long session would hold the page for many seconds.
  const isLong = between.length > LONG_SELECTION;
  const parts = [
    first ? rangeText(rangeOf(range, first, 'toEnd')) : '',
    ...between.filter((index) => index < keys.length).map((index) => textAt(index, isLong)),
    last ? rangeText(rangeOf(range, last, 'fromStart')) : '',
  ];
  return parts
    .map((part) => part.trim())
    .filter((part) => part !== '')
    .join('\n\n');
}

/** Selects all rows, and those that will come into the page. */
export function selectAllRows(container: HTMLElement, selection: Selection | null): void {
  const list = container.querySelector('[data-index]')?.parentElement;
  if (!list || !selection) return;
  const range = new Range();
  range.selectNode(list);
  selection.removeAllRanges();
  selection.addRange(range);
}

/** The row that holds a node, if it is one of the container's. */
export function rowAround(node: Node | null, container: HTMLElement): HTMLElement | undefined {
  const element = node instanceof Element ? node : node?.parentElement;
  const row = element?.closest<HTMLElement>('[data-index]');
  return row && container.contains(row) ? row : undefined;
}

/** The part of a selection that lies in one row. */
function rangeOf(selected: Range, row: HTMLElement, part: 'toEnd' | 'fromStart'): Range {
  const range = new Range();
  range.selectNodeContents(row);
  if (part === 'toEnd') range.setStart(selected.startContainer, selected.startOffset);
  else range.setEnd(selected.endContainer, selected.endOffset);
  return range;
}
