/*
 * Turns a row into the calls that ActionGroup draws, each with its times, or into a SpawnCard when
 * the row started sub-sessions. Diffs are passed on only if the last run lists this row's key.
 */
import { use, useMemo } from 'react';
import { LiveRunContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { RunPart } from '../rows/RunPart.tsx';
import { ActionGroup } from './ActionGroup.tsx';
import { SpawnCard } from './SpawnCard.tsx';

/** What the agent did in one step, or the sub-sessions that it started. */
export function ActionGroupRow({ row }: RowProps<'actionGroup'>) {
  const { keys, diffs } = use(LiveRunContext).lastRunDiffs;
  const calls = useMemo(
    () => row.tools.map((tool) => ({ tool, ...row.toolTimes[tool.tool_call_id] })),
    [row],
  );
  if (row.spawn) return <SpawnCard tools={row.tools} />;

  return (
    <RunPart kind="act">
      <ActionGroup
        calls={calls}
        step={row.step}
        diffs={keys.includes(row.key) ? diffs : undefined}
      />
    </RunPart>
  );
}
