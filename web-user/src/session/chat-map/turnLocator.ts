import type { RefObject } from 'react';
import { scrollToTimelineItem, type TimelineHandle } from '../timeline/index.ts';

/** The first and the last turn in view. */
export type TurnRange = readonly [first: number, last: number];

/** A turn must reach so far into the view, in pixels. */
const IN_VIEW_MARGIN = 8;

export interface TurnLocator {
  /** Asks the list for a few of the turns only, however many there are. */
  measure: (seqs: readonly (number | undefined)[]) => TurnRange | null;
  /** Shows the turn in the middle of the view. False when it isn't loaded. */
  jump: (seq: number) => boolean;
  dispose: () => void;
}

/** Finds turns in a timeline. */
export function timelineTurnLocator(timeline: RefObject<TimelineHandle | null>): TurnLocator {
  let endFlash: (() => void) | undefined;

  return {
    measure(seqs) {
      const handle = timeline.current;
      const scroller = handle?.scrollElement;
      if (!handle || !scroller) return null;
      const top = scroller.scrollTop + IN_VIEW_MARGIN;
      const bottom = scroller.scrollTop + scroller.clientHeight - IN_VIEW_MARGIN;

      // Messages that aren't stored yet stand at the end, and the list can't tell where.
      const stored = seqs.findLastIndex((seq) => seq !== undefined) + 1;
      const startOf = (index: number) => {
        const seq = seqs[index];
        return (seq === undefined ? undefined : handle.offsetAtSeq(seq)) ?? -Infinity;
      };
      const last = countWhile(stored, (index) => startOf(index) < bottom) - 1;
      const first = countWhile(last, (index) => startOf(index + 1) <= top);
      return last === -1 || startOf(last) === -Infinity ? null : [first, last];
    },

    jump(seq) {
      const handle = timeline.current;
      const rowKey = handle?.keyAtSeq(seq);
      if (!handle || rowKey === undefined || !handle.scrollToKey(rowKey, 'center')) return false;
      endFlash?.();
      endFlash = scrollToTimelineItem(handle, rowKey);
      return true;
    },
    dispose: () => endFlash?.(),
  };
}

/** How many of the first numbers hold, where none does after one that doesn't. */
function countWhile(length: number, holds: (index: number) => boolean): number {
  let [low, high] = [0, Math.max(0, length)];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
