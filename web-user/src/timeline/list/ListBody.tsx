/*
 * Draws a transcript as a virtual list. Stored rows, slots for streaming text, the tail and the
 * rows of `after` become one list of entries, and their keys drive the virtualizer, which picks
 * the indexes to draw. Each measured row is reported to the recorder, which saves heights when the
 * list goes, and to the keeper, which also hears of scrolls, resizes and new keys. These helpers
 * are made once and live in state; the handle for the page reads the newest rows through a ref.
 */
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import {
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useState,
  type ReactNode,
  type Ref,
} from 'react';
import { classNames, useLatest } from '../../ui/index.ts';
import { renderCounters } from '../renderCounters.ts';
import type { RowClassifier } from '../rows/rowClass.ts';
import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { RowView } from '../rows/RowView.tsx';
import { StreamChunkCache } from '../stream/StreamChunkCache.ts';
import { StreamSlotView } from '../stream/StreamSlotView.tsx';
import { readStreamSlots, streamSlots } from '../stream/streamSlots.ts';
import { useStreamed, type StreamSource } from '../stream/streamSource.ts';
import { createAnswerRefs } from './answerRefs.ts';
import { createEndKeeper, type RowAlign } from './endKeeper.ts';
import { createListEntries } from './listEntries.ts';
import { maxSeqOf, rowIndexAtSeq } from './seqIndex.ts';
import type { SizeCache } from './sizeCache.ts';
import { createSizeRecorder } from './sizeRecorder.ts';
import type { TimelineHandle } from './timelineHandle.ts';
import { useRowVirtualizer } from './useRowVirtualizer.ts';

export interface ListBodyProps {
  scrollElement: HTMLElement;
  rows: readonly TimelineRow[];
  after: readonly TimelineRow[];
  stream: StreamSource;
  sizes: SizeCache;
  tail?: ReactNode;
  pinnedKeys: readonly string[];
  renderers: RowRendererMap;
  rowClass?: RowClassifier;
  ref?: Ref<TimelineHandle>;
}

/** Few rows in the first frame, so that it comes soon. */
const FIRST_OVERSCAN = 1;
const OVERSCAN = 8;
/** Up to this width the space before and behind the rows is smaller. */
const NARROW_WIDTH = 560;

/** The rows of a transcript in one column, which opens at its end and follows it. */
export function ListBody({
  scrollElement,
  rows,
  after,
  stream,
  sizes,
  tail,
  pinnedKeys,
  renderers,
  rowClass,
  ref,
}: ListBodyProps) {
  renderCounters().chatViewRenders += 1;

  const [chunks] = useState(() => new StreamChunkCache());
  const lastTurnId = rows.at(-1)?.turnId;
  // The entries below are memoized on this value. While it compares equal, streaming leaves them
  // and their keys as they are.
  const slotsText = useStreamed(stream, (state) => streamSlots(state, chunks, lastTurnId));
  // Only these three values count as no tail; 0 or an empty text would still get an entry.
  const hasTail = tail !== undefined && tail !== null && tail !== false;

  const [entriesOf] = useState(createListEntries);
  const entries = useMemo(
    () => entriesOf({ rows, slots: readStreamSlots(slotsText), hasTail, after }),
    [entriesOf, rows, slotsText, hasTail, after],
  );
  const { keys } = entries;
  const pinned = useMemo(() => {
    // A pinned key that isn't in the list gives -1 and is dropped. Live entries are pinned as
    // well, so they stay drawn when the user scrolls away.
    const chosen = pinnedKeys.map((key) => keys.indexOf(key)).filter((index) => index !== -1);
    return [...chosen, ...entries.liveIndexes];
  }, [pinnedKeys, keys, entries]);

  const [recorder] = useState(() => createSizeRecorder(sizes, scrollElement.clientWidth));
  // Read once, for the width at mount. Later widths reach the recorder but don't load other
  // heights.
  const [knownSizes] = useState(() => sizes.read(scrollElement.clientWidth) ?? {});
  const [isNarrow, setIsNarrow] = useState(scrollElement.clientWidth <= NARROW_WIDTH);
  const { virtualizer, indexes } = useRowVirtualizer({
    scrollElement,
    keys,
    pinned,
    overscan: useOverscan(),
    padding: isNarrow ? 20 : 24,
    sizes: knownSizes,
    // `keeper` is declared further down, as it needs the virtualizer that this call returns. Rows
    // are reported from resize observer entries, after the render, when it is set; a call during
    // this render would throw.
    onMeasured(rowKey) {
      recorder.note(rowKey);
      keeper.onRowResized();
    },
  });
  const [keeper] = useState(() => createEndKeeper(virtualizer, scrollElement));
  // A layout effect, so that the keeper hears of new keys before the browser paints them.
  useLayoutEffect(() => keeper.onNewRows(), [keeper, keys]);

  useEffect(() => {
    scrollElement.addEventListener('scroll', keeper.onScroll, { passive: true });
    const observer = new ResizeObserver(() => {
      keeper.onResized();
      const { clientWidth: width } = scrollElement;
      // A hidden list has width 0. Going on would save its heights under that width and switch to
      // the narrow padding.
      if (width === 0) return;
      recorder.setWidth(width);
      setIsNarrow(width <= NARROW_WIDTH);
    });
    observer.observe(scrollElement);
    return () => {
      scrollElement.removeEventListener('scroll', keeper.onScroll);
      observer.disconnect();
    };
  }, [scrollElement, keeper, recorder]);

  const latest = useLatest({ rows, entries });
  // Does its work only in the cleanup. The entries come from `latest`, because the cleanup would
  // otherwise see those of the render that set it up.
  useEffect(
    () => () => recorder.save(virtualizer.itemSizeCache, latest.current.entries.isPassing),
    [recorder, virtualizer, latest],
  );

  useImperativeHandle(ref, (): TimelineHandle => {
    // The index found in `rows` is used for the whole list, so the entries have to begin with
    // these rows in the same order.
    const indexAtSeq = (seq: number) => rowIndexAtSeq(latest.current.rows, seq);
    const jumpTo = (index: number | undefined, align: RowAlign) => {
      // Nothing found is undefined from a seq and -1 from a key; both leave the list where it is.
      if (index === undefined || index === -1) return false;
      keeper.jumpTo(index, align);
      return true;
    };
    return {
      virtualizer,
      scrollElement,
      scrollToEnd: keeper.toEnd,
      scrollToSeq: (seq) => jumpTo(indexAtSeq(seq), 'start'),
      scrollToKey: (key, align = 'start') =>
        jumpTo(latest.current.entries.keys.indexOf(key), align),
      // No array has an index -1, so a seq without a row gives undefined.
      keyAtSeq: (seq) => latest.current.rows[indexAtSeq(seq) ?? -1]?.key,
      offsetAtSeq: (seq) => virtualizer.measurementsCache[indexAtSeq(seq) ?? -1]?.start,
      maxSeq: () => maxSeqOf(latest.current.rows),
    };
  }, [virtualizer, scrollElement, keeper, latest]);

  const [answerRefs] = useState(createAnswerRefs);
  return (
    <div className="tl-sizer" ref={virtualizer.containerRef}>
      {indexes.map((index) => {
        const entry = entries.at(index);
        // The virtualizer finds the item by `data-index`, and measuring reads `data-key`; without
        // it a height would be noted under an empty key.
        const place = {
          'data-index': index,
          'data-key': keys[index],
          ref: virtualizer.measureElement,
        };
        switch (entry?.type) {
          case 'row': {
            const { row } = entry;
            return (
              <div
                {...place}
                key={row.key}
                className={classNames('tl-item', rowClass?.(row))}
                data-kind={row.kind}
              >
                <RowView row={row} renderers={renderers} refs={answerRefs.refsAt(rows, index)} />
              </div>
            );
          }
          case 'slot': {
            const { slot } = entry;
            return (
              <div
                {...place}
                key={slot.key}
                className={classNames('tl-item', rowClass?.(slot))}
                data-kind={slot.kind}
                data-streaming=""
              >
                <StreamSlotView stream={stream} slot={slot} cache={chunks} />
              </div>
            );
          }
          case 'tail':
            return (
              <div {...place} key="tail" className="tl-item" data-kind="tail">
                {tail}
              </div>
            );
          case undefined:
            return null;
        }
      })}
    </div>
  );
}

/**
 * Starts at 1 and changes to 8 in the frame after mount, which renders the list once more with the
 * wider range.
 */
function useOverscan(): number {
  const [overscan, setOverscan] = useState(FIRST_OVERSCAN);
  useEffect(() => {
    const frame = requestAnimationFrame(() => setOverscan(OVERSCAN));
    return () => cancelAnimationFrame(frame);
  }, []);
  return overscan;
}
