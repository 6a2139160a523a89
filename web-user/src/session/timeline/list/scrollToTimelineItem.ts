import type { TimelineHandle } from './timelineHandle.ts';

const FLASH_MS = 1600;
/** The list may need so long to draw a row that it has scrolled to. */
const MAX_FRAMES = 31;

/** Where a key was pressed that led to the row. Fields look the same after a click. */
const BY_KEY = ':focus-visible:not(input, textarea, [contenteditable])';

/** One row at a time, on the whole page. */
let endCurrent: (() => void) | undefined;

/**
 * Marks a row for a moment as soon as it is drawn, after a jump to it. Whoever jumped by key goes on
 * from there. Returns the end.
 */
export function scrollToTimelineItem(
  handle: Pick<TimelineHandle, 'scrollElement'>,
  rowKey: string,
): () => void {
  let framesLeft = MAX_FRAMES;
  let frame = requestAnimationFrame(find);
  let end: (() => void) | undefined;

  function find(): void {
    const selector = `.tl-item[data-key="${CSS.escape(rowKey)}"]`;
    const row = handle.scrollElement?.querySelector<HTMLElement>(selector);
    framesLeft -= 1;
    if (row) {
      if (document.activeElement?.matches(BY_KEY)) focusRow(row);
      end = flash(row);
    } else if (framesLeft > 0) frame = requestAnimationFrame(find);
  }

  return () => {
    cancelAnimationFrame(frame);
    end?.();
  };
}

/** Reading and Tab go on from this row. */
export function focusRow(row: HTMLElement): void {
  row.tabIndex = -1;
  row.focus({ preventScroll: true });
  row.addEventListener('blur', () => row.removeAttribute('tabindex'), { once: true });
}

function flash(row: HTMLElement): () => void {
  endCurrent?.();
  row.classList.add('is-target');
  const timer = setTimeout(end, FLASH_MS);
  function end(): void {
    if (endCurrent !== end) return;
    clearTimeout(timer);
    row.classList.remove('is-target');
    endCurrent = undefined;
  }
  endCurrent = end;
  return end;
}
