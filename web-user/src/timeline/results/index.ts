import type { RowRendererMap } from '../rows/rowRenderer.ts';

/** Draws the rows of kind `result`. */
export const resultRenderers: RowRendererMap = {};
