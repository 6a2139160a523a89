import { lookUp } from '@qd/core/lookUp.ts';
import type { RowsState } from '@qd/core/stores/rows.ts';
import { withEntry, type Store } from '@qd/core/stores/store.ts';

/** The row heights of one session, kept so that it opens at the right place the next time. */
export interface SizeCache {
  /** By row key, as measured at about this width. */
  read: (width: number) => RowSizes | undefined;
  write: (width: number, sizes: readonly RowSize[]) => void;
}

export type RowSizes = Readonly<Record<string, number>>;
export type RowSize = readonly [rowKey: string, height: number];
type SizesByWidth = Readonly<Record<string, RowSizes>>;

/** Texts break the same way at widths that differ by less. */
const WIDTH_STEP = 8;
const MAX_WIDTHS = 3;
const MAX_ROWS = 5000;

export function widthBucket(width: number): number {
  return Math.round(width / WIDTH_STEP) * WIDTH_STEP;
}

export function createSizeCache(store: Store<RowsState>, sessionId: string): SizeCache {
  return {
    read: (width) => lookUp(store.getState().sizeCache, sessionId)?.[widthBucket(width)],
    write(width, sizes) {
      store.setState(({ bySession, sizeCache }) => {
        // Heights go together with the rows. A list may end after its session was dropped.
        if (!Object.hasOwn(bySession, sessionId)) return {};
        const changed = withSizes(lookUp(sizeCache, sessionId) ?? {}, widthBucket(width), sizes);
        return { sizeCache: withEntry(sizeCache, sessionId, changed) };
      });
    },
  };
}

/** Adds measured heights. Gives the same record when nothing is new. */
export function withSizes(
  held: SizesByWidth,
  bucket: number,
  sizes: readonly RowSize[],
): SizesByWidth {
  const before = held[bucket] ?? {};
  const changed = sizes.filter(([key, height]) => before[key] !== height);
  if (changed.length === 0) return held;

  const all = { ...before, ...Object.fromEntries(changed) };
  const isTooMuch = Object.keys(all).length > MAX_ROWS;
  const next = isTooMuch ? Object.fromEntries(sizes.slice(-MAX_ROWS)) : all;
  return nearestWidths({ ...held, [bucket]: next }, bucket);
}

function nearestWidths(sizes: SizesByWidth, bucket: number): SizesByWidth {
  const distance = (width: string) => Math.abs(Number(width) - bucket);
  // Numeric keys come in ascending order, so of two that are equally far the wider one stays.
  const widths = Object.keys(sizes).toReversed();
  const nearest = widths.toSorted((a, b) => distance(a) - distance(b)).slice(0, MAX_WIDTHS);
  if (nearest.length === widths.length) return sizes;
  return Object.fromEntries(nearest.map((width) => [width, sizes[width] ?? {}]));
}
