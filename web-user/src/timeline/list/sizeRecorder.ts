import { widthBucket, type SizeCache } from './sizeCache.ts';

export interface SizeRecorder {
  /** The width of the list changed. */
  setWidth: (width: number) => void;
  /** A row was measured, at the width of now. */
  note: (rowKey: string) => void;
  /** Keeps those heights that belong to the width of now. */
  save: (heights: ReadonlyMap<string, number>, isPassing: (rowKey: string) => boolean) => void;
}

/** Knows at which width each row was measured last, so that no height is kept for another. */
export function createSizeRecorder(cache: SizeCache, firstWidth: number): SizeRecorder {
  const buckets = new Map<string, number>();
  let width = firstWidth;

  return {
    setWidth(newWidth) {
      width = newWidth;
    },
    note(rowKey) {
      buckets.set(rowKey, widthBucket(width));
    },
    save(heights, isPassing) {
      const current = [...heights].filter(
        ([rowKey]) => buckets.get(rowKey) === widthBucket(width) && !isPassing(rowKey),
      );
      cache.write(width, current);
    },
  };
}
