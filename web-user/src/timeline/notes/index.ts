import type { RowRendererMap } from '../rows/rowRenderer.ts';

/** Draws the rows of kind `status`, `error`, `divider`, `media` and `planGate`. */
export const noteRenderers: RowRendererMap = {};
