/*
 * Draws the items of a plan row as a list within a run part.
 */
import type { RowProps } from '../rows/rowRenderer.ts';
import { RunPart } from '../rows/RunPart.tsx';
import { PlanList } from './PlanList.tsx';

export function PlanRow({ row }: RowProps<'plan'>) {
  return (
    <RunPart kind="plan">
      <PlanList items={row.items} />
    </RunPart>
  );
}
