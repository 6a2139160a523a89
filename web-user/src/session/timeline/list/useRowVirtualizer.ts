import { measureElement, useVirtualizer, type ReactVirtualizer } from '@tanstack/react-virtual';
import { useCallback, useEffect, useState } from 'react';
import { createDrawnRows } from './drawnRows.ts';
import type { RowSizes } from './sizeCache.ts';

export type RowVirtualizer = ReactVirtualizer<HTMLElement, HTMLElement, string>;

/** How far from its end, in pixels, the list still counts as at the end. */
export const END_THRESHOLD = 80;
const ESTIMATED_HEIGHT = 120;
/** How many rows are drawn beyond the view, on each side. */
const OVERSCAN = 8;
/** The same for a view that has just opened or jumped, so that it shows at once. */
const FIRST_OVERSCAN = 1;

export interface RowVirtualizerOptions {
  scrollElement: HTMLElement;
  /** One for each row. The same list as long as they are the same keys. */
  keys: readonly string[];
  /** Indexes of rows that stay in the page wherever the user scrolls. */
  pinned: readonly number[];
  /** Space before the first and behind the last row. */
  padding: number;
  /** Heights that are known from before. */
  sizes: RowSizes;
  /** A list at its end stays there when a row changes its height. */
  keepsEnd: boolean;
  onMeasured: (key: string) => void;
}

/** Chooses the rows around the view, measures them and puts them in their places. */
export function useRowVirtualizer({
  scrollElement,
  keys,
  pinned,
  padding,
  sizes,
  keepsEnd,
  onMeasured,
}: RowVirtualizerOptions) {
  const [drawn] = useState(createDrawnRows);
  const [overscan, setOverscan] = useState(FIRST_OVERSCAN);
  const [knownSizes] = useState(() => measurementsOf(sizes));

  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer: RowVirtualizer = useVirtualizer<HTMLElement, HTMLElement, string>({
    count: keys.length,
    getScrollElement: () => scrollElement,
    getItemKey: useCallback((index: number) => keys[index] ?? `removed:${index}`, [keys]),
    estimateSize: () => ESTIMATED_HEIGHT,
    initialMeasurementsCache: knownSizes,
    initialRect: { width: scrollElement.clientWidth, height: scrollElement.clientHeight },
    // The list opens at its end.
    initialOffset: Number.MAX_SAFE_INTEGER,
    anchorTo: 'end',
    followOnAppend: true,
    // No distance is as small as the second.
    scrollEndThreshold: keepsEnd ? END_THRESHOLD : -Infinity,
    paddingStart: padding,
    paddingEnd: padding,
    overscan,
    rangeExtractor: useCallback((range) => drawn.choose(range, pinned), [drawn, pinned]),
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
    measureElement(element, entry, instance) {
      const key = instance.options.getItemKey(instance.indexFromElement(element));
      // A hidden list keeps its heights.
      if (entry?.borderBoxSize[0]?.inlineSize === 0) {
        return instance.itemSizeCache.get(key) ?? ESTIMATED_HEIGHT;
      }
      if (entry) onMeasured(key);
      return measureElement(element, entry, instance);
    },
  });
  // What the user reads stays where it is: rows above the view move it when their height changes. The
  // first time, so do rows that reach into it, since until then their height was a guess.
  virtualizer.shouldAdjustScrollPositionOnItemSizeChange = ({ key, start, end }, _delta, list) =>
    (list.itemSizeCache.has(key) ? end : start + 1) <= (list.scrollOffset ?? 0);

  if (overscan > FIRST_OVERSCAN && drawn.isElsewhere(virtualizer)) setOverscan(FIRST_OVERSCAN);
  const indexes = drawn.draw(virtualizer);
  useEffect(() => {
    if (overscan === OVERSCAN) return undefined;
    // In steps, so that no frame has much to draw. While the view goes on jumping, it stays at that.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setOverscan(2 * overscan));
    });
    return () => cancelAnimationFrame(frame);
  }, [overscan, indexes]);
  return { virtualizer, indexes };
}

/** Heights by key are all that is read of these; the places are worked out anew. */
function measurementsOf(sizes: RowSizes) {
  return Object.entries(sizes).map(([key, size]) => {
    return { key, size, index: 0, start: 0, end: size, lane: 0 };
  });
}
