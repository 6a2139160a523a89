import type { RowRendererMap } from '../rows/rowRenderer.ts';

/** Draws the rows of kind `actionGroup` and `plan`. */
export const toolRenderers: RowRendererMap = {};
