import { widthBucket, type RowSize, type SizeCache } from './sizeCache.ts';

export interface SizeRecorder {
  /** The width of the list changed. */
  setWidth: (width: number) => void;
  /** A row was measured, at the width of now. */
  note: (key: string) => void;
  /** Keeps those heights that belong to the width of now. Some are of nothing that stays. */
  save: (
    heights: ReadonlyMap<string, number>,
    rowKeyOf: (key: string) => string | undefined,
  ) => void;
}

/** Knows at which width each row was measured last, so that no height is kept for another. */
export function createSizeRecorder(cache: SizeCache, firstWidth: number): SizeRecorder {
  const buckets = new Map<string, number>();
  let width = firstWidth;

  return {
    setWidth(newWidth) {
      width = newWidth;
    },
    note(key) {
      buckets.set(key, widthBucket(width));
    },
    save(heights, rowKeyOf) {
      const current: RowSize[] = [];
      for (const [key, height] of heights) {
        const rowKey = buckets.get(key) === widthBucket(width) ? rowKeyOf(key) : undefined;
        if (rowKey !== undefined) current.push([rowKey, height]);
      }
      cache.write(width, current);
    },
  };
}
