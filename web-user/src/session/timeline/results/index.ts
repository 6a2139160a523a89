import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { ResultRow } from './ResultRow.tsx';

// How turns ended: the files they changed, what their answers rest on, and what to do next.

export { answerTextBefore } from './answerTextBefore.ts';

/** Draws the rows of kind `result`. */
export const resultRenderers: RowRendererMap = { result: ResultRow };
