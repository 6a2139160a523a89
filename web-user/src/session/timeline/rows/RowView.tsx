import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { memo, type ComponentType } from 'react';
import type { MarkdownRefs } from '#kit/markdown/index.ts';
import { useT } from '#kit/text/useT.ts';
import { renderCounters } from '../renderCounters.ts';
import { fallbackRowRenderer } from './fallbackRowRenderer.tsx';
import type { RowRendererMap } from './rowRenderer.ts';

export interface RowViewProps {
  row: TimelineRow;
  renderers?: RowRendererMap;
  /** What links and footnotes of the row's message refer to. */
  refs?: MarkdownRefs;
}

/** Draws one row by its kind. */
export const RowView = memo(function RowView({ row, renderers = {}, refs }: RowViewProps) {
  renderCounters().rowRenders += 1;
  const t = useT();
  const Renderer = renderers[row.kind] as ComponentType<{ row: TimelineRow }> | undefined;
  return Renderer ? <Renderer row={row} /> : fallbackRowRenderer(row, t, refs);
});
