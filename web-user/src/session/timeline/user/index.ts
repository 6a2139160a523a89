import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { SupersededRow } from './SupersededRow.tsx';
import { UserBubble } from './UserBubble.tsx';

/** Draws the rows of kind `user` and `superseded`. */
export const userRenderers: RowRendererMap = {
  user: UserBubble,
  superseded: SupersededRow,
};
