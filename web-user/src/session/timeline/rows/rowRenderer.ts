import type { TimelineRow, TimelineRowKind } from '@qd/core/timeline/rows.ts';
import type { ComponentType } from 'react';

export type RowOf<Kind extends TimelineRowKind> = Extract<TimelineRow, { kind: Kind }>;

export interface RowProps<Kind extends TimelineRowKind> {
  row: RowOf<Kind>;
}

/** Which component draws which kind of row. */
export type RowRendererMap = { readonly [Kind in TimelineRowKind]?: ComponentType<RowProps<Kind>> };
