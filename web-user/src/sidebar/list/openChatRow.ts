import type { ListView } from './listContext.ts';

/** Kept free around the row, so that it doesn't stand at the very edge. */
const MARGIN_PX = 32;

/**
 * Brings the row of the open chat into view: once each time that a chat is opened, however it was, and
 * not when its row moves afterwards. It scrolls the list alone, which may be out of sight itself.
 */
export function createOpenChatReveal(): {
  /** Called with what is open, before the rows learn of it. */
  note: (activeId: ListView['activeId']) => void;
  reveal: (row: Element) => void;
} {
  let openId: ListView['activeId'];
  let isDue = false;
  return {
    note(activeId) {
      if (activeId === openId) return;
      openId = activeId;
      isDue = true;
    },
    reveal(row) {
      const list = row.closest('.sb-scroll');
      if (!isDue || !list) return;
      isDue = false;
      const box = list.getBoundingClientRect();
      const { top, bottom } = row.getBoundingClientRect();
      if (top < box.top) list.scrollTop += top - MARGIN_PX - box.top;
      else if (bottom > box.bottom) list.scrollTop += bottom + MARGIN_PX - box.bottom;
    },
  };
}
