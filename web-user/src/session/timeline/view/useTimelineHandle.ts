import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useImperativeHandle, useRef, type Ref, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { RowAlign } from '../list/endKeeper.ts';
import type { TimelineHandle } from '../list/timelineHandle.ts';
import type { RunFold } from '../rows/rowContexts.ts';

/** An opened run needs a few frames until its rows are in the list. */
const MAX_TRIES = 11;

/** The list's own handle, which also finds rows in folded runs. Works before the list is laid out. */
export function useTimelineHandle(
  ref: Ref<TimelineHandle> | undefined,
  list: RefObject<TimelineHandle | null>,
  rows: readonly TimelineRow[],
  fold: RunFold,
): void {
  const latest = useLatest({ rows, fold });
  const frame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  useImperativeHandle(ref, () => {
    function tryToScroll(rowKey: string, align: RowAlign, triesLeft: number): void {
      if (list.current?.scrollToKey(rowKey, align) || triesLeft === 1) return;
      frame.current = requestAnimationFrame(() => tryToScroll(rowKey, align, triesLeft - 1));
    }

    return {
      scrollToSeq: (seq) => list.current?.scrollToSeq(seq) ?? false,
      keyAtSeq: (seq) => list.current?.keyAtSeq(seq),
      offsetAtSeq: (seq) => list.current?.offsetAtSeq(seq),
      maxSeq: () => list.current?.maxSeq() ?? 0,
      scrollToEnd: () => list.current?.scrollToEnd(),
      scrollToKey(rowKey, align = 'start') {
        cancelAnimationFrame(frame.current);
        if (list.current?.scrollToKey(rowKey, align)) return true;

        const { rows: all, fold: runs } = latest.current;
        const head = all.find((row) => row.kind === 'runHead' && row.process.includes(rowKey));
        if (head?.kind !== 'runHead' || runs.isOpen(head)) return false;
        runs.toggle(head);
        tryToScroll(rowKey, align, MAX_TRIES);
        return true;
      },
      get virtualizer() {
        return list.current?.virtualizer;
      },
      get scrollElement() {
        return list.current?.scrollElement ?? null;
      },
    };
  }, [list, latest]);
}
