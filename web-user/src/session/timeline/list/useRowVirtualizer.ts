import { measureElement, useVirtualizer, type ReactVirtualizer } from '@tanstack/react-virtual';
import { useCallback, useEffect, useState } from 'react';
import { createDrawnRows } from './drawnRows.ts';
import { createKeyNumbers } from './keyNumbers.ts';
import type { RowSizes } from './sizeCache.ts';

export type RowVirtualizer = ReactVirtualizer<HTMLElement, HTMLElement, number>;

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
  onMeasured: (key: string, height: number) => void;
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
  // Once: each look at it has the browser lay out the page.
  const [initialRect] = useState(() => ({
    width: scrollElement.clientWidth,
    height: scrollElement.clientHeight,
  }));
  const [numbers] = useState(() => createKeyNumbers(Object.keys(sizes)));
  numbers.follow(keys);

  // Another function for other keys: by that, the virtualizer knows that rows may have other places.
  // oxlint-disable-next-line react/exhaustive-deps -- the numbers are those of the keys
  const getItemKey = useCallback((index: number) => numbers.at(index) ?? -1 - index, [keys]);

  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer: RowVirtualizer = useVirtualizer<HTMLElement, HTMLElement, number>({
    count: keys.length,
    getScrollElement: () => scrollElement,
    getItemKey,
    estimateSize: () => ESTIMATED_HEIGHT,
    initialMeasurementsCache: knownSizes,
    initialRect,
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
      const index = instance.indexFromElement(element);
      // A hidden list keeps its heights.
      if (entry?.borderBoxSize[0]?.inlineSize === 0) {
        const number = instance.options.getItemKey(index);
        return instance.itemSizeCache.get(number) ?? ESTIMATED_HEIGHT;
      }
      const height = measureElement(element, entry, instance);
      const key = keys[index];
      if (entry && key !== undefined) onMeasured(key, height);
      return height;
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

/** Heights by number are all that is read of these; the places are worked out anew. */
function measurementsOf(sizes: RowSizes) {
  return Object.values(sizes).map((size, key) => {
    return { key, size, index: 0, start: 0, end: size, lane: 0 };
  });
}
