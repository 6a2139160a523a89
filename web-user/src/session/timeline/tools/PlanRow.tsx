/*
 * Draws a plan row and marks it live only while its key is among the run's live plans.
 */
import { use } from 'react';
import { LiveRunContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { RunPart } from '../rows/RunPart.tsx';
import { PlanList } from './PlanList.tsx';

export function PlanRow({ row }: RowProps<'plan'>) {
  const { livePlans } = use(LiveRunContext);
  return (
    <RunPart kind="plan">
      <PlanList items={row.items} live={livePlans.includes(row.key)} />
    </RunPart>
  );
}
