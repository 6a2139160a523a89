import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { ErrorCard } from './ErrorCard.tsx';
import { ForkNote } from './ForkNote.tsx';
import { MediaFigure } from './MediaFigure.tsx';
import { PlanGateRow } from './PlanGateCard.tsx';
import { StatusNote } from './StatusNote.tsx';

/** Draws the rows of kind `status`, `error`, `divider`, `media` and `planGate`. */
export const noteRenderers: RowRendererMap = {
  status: StatusNote,
  error: ErrorCard,
  divider: ForkNote,
  media: MediaFigure,
  planGate: PlanGateRow,
};
