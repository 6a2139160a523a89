import { focusRow } from '#app/find/index.ts';
import type { TimelineHandle } from './timelineHandle.ts';

const FLASH_MS = 1600;
const MARK = 'is-target';
/** The list may need so long to draw a row that it has scrolled to. */
const MAX_FRAMES = 31;

/** Where a key was pressed that led to the row. Fields look the same after a click. */
const BY_KEY = ':focus-visible:not(input, textarea, [contenteditable])';

/** One row at a time, on the whole page. */
let endCurrent: (() => void) | undefined;

/**
 * Marks a row for a moment as soon as it is drawn, after a jump to it. Whoever jumped by key goes on
 * from there. The list may draw the row anew meanwhile, as when older history comes in above it: then
 * the new one is marked. Returns the end.
 */
export function scrollToTimelineItem(
  handle: Pick<TimelineHandle, 'scrollElement'>,
  rowKey: string,
): () => void {
  const selector = `.tl-item[data-key="${CSS.escape(rowKey)}"]`;
  let framesLeft = MAX_FRAMES;
  let frame = requestAnimationFrame(mark);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let marked: HTMLElement | null | undefined;

  function mark(): void {
    const row = handle.scrollElement?.querySelector<HTMLElement>(selector);
    if (row && timer === undefined) {
      if (document.activeElement?.matches(BY_KEY)) focusRow(row);
      endCurrent?.();
      endCurrent = end;
      timer = setTimeout(end, FLASH_MS);
    }
    row?.classList.add(MARK);
    marked = row ?? marked;
    framesLeft -= 1;
    if (timer !== undefined || framesLeft > 0) frame = requestAnimationFrame(mark);
  }

  function end(): void {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    marked?.classList.remove(MARK);
    if (endCurrent === end) endCurrent = undefined;
  }
  return end;
}
