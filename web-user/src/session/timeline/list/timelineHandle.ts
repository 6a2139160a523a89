import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import type { RefObject } from 'react';
import type { EndKeeper, RowAlign } from './endKeeper.ts';
import type { ListEntries } from './listEntries.ts';
import { maxSeqOf, rowIndexAtSeq } from './seqIndex.ts';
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

export interface HandledList {
  virtualizer: RowVirtualizer;
  scrollElement: HTMLElement;
  keeper: EndKeeper;
  latest: RefObject<{ rows: readonly TimelineRow[]; entries: ListEntries }>;
}

export function createTimelineHandle({
  virtualizer,
  scrollElement,
  keeper,
  latest,
}: HandledList): TimelineHandle {
  const indexAtSeq = (seq: number) => rowIndexAtSeq(latest.current.rows, seq) ?? -1;
  const jumpTo = (index: number, align: RowAlign) => {
    if (index !== -1) keeper.jumpTo(index, align);
    return index !== -1;
  };

  return {
    virtualizer,
    scrollElement,
    scrollToEnd: keeper.toEnd,
    scrollToSeq: (seq) => jumpTo(indexAtSeq(seq), 'start'),
    scrollToKey: (rowKey, align = 'start') =>
      jumpTo(latest.current.entries.keys.indexOf(rowKey), align),
    keyAtSeq: (seq) => latest.current.rows[indexAtSeq(seq)]?.key,
    offsetAtSeq: (seq) => virtualizer.measurementsCache[indexAtSeq(seq)]?.start,
    maxSeq: () => maxSeqOf(latest.current.rows),
  };
}
