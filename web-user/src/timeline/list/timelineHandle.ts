import type { RowAlign } from './endKeeper.ts';
import type { RowVirtualizer } from './useRowVirtualizer.ts';

/** By which the page around a transcript moves and measures it. */
export interface TimelineHandle {
  /** Goes to the row that was written at this seq, or last before it. False without one. */
  scrollToSeq: (seq: number) => boolean;
  keyAtSeq: (seq: number) => string | undefined;
  /** Where that row starts within the list, in pixels. */
  offsetAtSeq: (seq: number) => number | undefined;
  /** The newest seq that the list shows, 0 without one. */
  maxSeq: () => number;
  /** Goes to the end and follows it. */
  scrollToEnd: () => void;
  scrollToKey: (rowKey: string, align?: RowAlign) => boolean;
  readonly virtualizer: RowVirtualizer | undefined;
  readonly scrollElement: HTMLElement | null;
}
