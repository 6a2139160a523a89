import type { RowRendererMap } from '../rows/rowRenderer.ts';

/** Draws the rows of kind `user` and `superseded`. */
export const userRenderers: RowRendererMap = {};
