/** Counts renders, for measuring from outside the app. */
export interface RenderCounters {
  /** Of the list around the rows. */
  chatViewRenders: number;
  /** Of all stored rows together. */
  rowRenders: number;
}

declare global {
  var __qdPerf: RenderCounters | undefined;
}

export function renderCounters(): RenderCounters {
  globalThis.__qdPerf ??= { chatViewRenders: 0, rowRenders: 0 };
  return globalThis.__qdPerf;
}
