import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { ActionGroupRow } from './ActionGroupRow.tsx';
import { PlanRow } from './PlanRow.tsx';

// What the agent did: its tool calls, its plan, and the sub-sessions that it started.

export { isFinishedEdit } from './toolKind.ts';
export { toolActivitySummary } from './toolText.ts';

/** Draws the rows of kind `actionGroup` and `plan`. */
export const toolRenderers: RowRendererMap = { actionGroup: ActionGroupRow, plan: PlanRow };
