import { measureElement, useVirtualizer, type ReactVirtualizer } from '@tanstack/react-virtual';
import { useCallback, useState } from 'react';
import { createDrawnRows } from './drawnRows.ts';
import type { RowSizes } from './sizeCache.ts';

export type RowVirtualizer = ReactVirtualizer<HTMLElement, HTMLElement, string>;

/** How far from its end, in pixels, the list still counts as at the end. */
export const END_THRESHOLD = 80;
const ESTIMATED_HEIGHT = 120;

export interface RowVirtualizerOptions {
  scrollElement: HTMLElement;
  /** One for each row. The same list as long as they are the same keys. */
  keys: readonly string[];
  /** Indexes of rows that stay in the page wherever the user scrolls. */
  pinned: readonly number[];
  /** How many rows are drawn beyond the view, on each side. */
  overscan: number;
  /** Space before the first and behind the last row. */
  padding: number;
  /** Heights that are known from before. */
  sizes: RowSizes;
  onMeasured: (rowKey: string) => void;
}

/** Chooses the rows around the view, measures them and puts them in their places. */
export function useRowVirtualizer({
  scrollElement,
  keys,
  pinned,
  overscan,
  padding,
  sizes,
  onMeasured,
}: RowVirtualizerOptions) {
  const [drawn] = useState(createDrawnRows);
  const [knownSizes] = useState(() => measurementsOf(keys, sizes));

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
    scrollEndThreshold: END_THRESHOLD,
    paddingStart: padding,
    paddingEnd: padding,
    overscan,
    rangeExtractor: useCallback((range) => drawn.choose(range, pinned), [drawn, pinned]),
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
    measureElement(element, entry, instance) {
      const { key = '' } = element.dataset;
      // A hidden list keeps its heights.
      if (entry?.borderBoxSize[0]?.inlineSize === 0) {
        return instance.itemSizeCache.get(key) ?? ESTIMATED_HEIGHT;
      }
      if (entry) onMeasured(key);
      return measureElement(element, entry, instance);
    },
  });
  // Only what stands above the view moves it.
  virtualizer.shouldAdjustScrollPositionOnItemSizeChange = ({ end }, _delta, { scrollOffset }) =>
    end <= (scrollOffset ?? 0);

  return { virtualizer, indexes: drawn.draw(virtualizer) };
}

/** Places are worked out anew from the heights. */
function measurementsOf(keys: readonly string[], sizes: RowSizes) {
  return keys.flatMap((key, index) => {
    const size = sizes[key];
    return size === undefined ? [] : [{ key, index, size, start: 0, end: size, lane: 0 }];
  });
}
