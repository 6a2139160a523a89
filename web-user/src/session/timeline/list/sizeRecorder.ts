import { widthBucket, type RowSize, type SizeCache } from './sizeCache.ts';

export interface SizeRecorder {
  /** The width of the list changed. */
  setWidth: (width: number) => void;
  /** A row was measured, at the width of now. */
  note: (key: string, height: number) => void;
  /** Keeps those heights that belong to the width of now. Some are of nothing that stays. */
  save: (rowKeyOf: (key: string) => string | undefined) => void;
}

/** Knows at which width each row was measured last, so that no height is kept for another. */
export function createSizeRecorder(cache: SizeCache, firstWidth: number): SizeRecorder {
  const measured = new Map<string, { bucket: number; height: number }>();
  let width = firstWidth;

  return {
    setWidth(newWidth) {
      width = newWidth;
    },
    note(key, height) {
      measured.set(key, { bucket: widthBucket(width), height });
    },
    save(rowKeyOf) {
      const current: RowSize[] = [];
      for (const [key, { bucket, height }] of measured) {
        const rowKey = bucket === widthBucket(width) ? rowKeyOf(key) : undefined;
        if (rowKey !== undefined) current.push([rowKey, height]);
      }
      cache.write(width, current);
    },
  };
}
