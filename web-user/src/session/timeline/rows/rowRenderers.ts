import { noteRenderers } from '../notes/index.ts';
import { resultRenderers } from '../results/index.ts';
import { toolRenderers } from '../tools/index.ts';
import { userRenderers } from '../user/index.ts';
import type { RowRendererMap } from './rowRenderer.ts';
import { RunHeadRow } from './RunHeadRow.tsx';
import { ThinkingRow } from './ThinkingRow.tsx';

/** Draws the rows of a transcript. A kind that is missing here is drawn plainly. */
export const RowRenderers: RowRendererMap = {
  // It keeps its place in the list.
  turnGap: () => null,
  runHead: RunHeadRow,
  thinking: ThinkingRow,
  ...toolRenderers,
  ...resultRenderers,
  ...noteRenderers,
  ...userRenderers,
};
