import { createContext, use, useMemo } from 'react';
import type { RowProps, RowRendererMap } from '../timeline/index.ts';
import { SubagentGroupRow, type SubagentRowEnv } from './SubagentGroupRow.tsx';

const SubagentRowEnvContext = createContext<SubagentRowEnv | undefined>(undefined);

/** Goes around a timeline that draws its subagents with `subagentRowRenderers`. */
export const SubagentRowEnvProvider = SubagentRowEnvContext.Provider;

function SubagentRowRenderer({ row }: RowProps<'subagent'>) {
  const env = use(SubagentRowEnvContext);
  const { group, toolCallId } = row;
  const ids = useMemo(() => group ?? [toolCallId], [group, toolCallId]);
  // The first row of a group shows them all.
  if (row.grouped || !env) return null;
  return <SubagentGroupRow env={env} ids={ids} />;
}

export const subagentRowRenderers: RowRendererMap = { subagent: SubagentRowRenderer };
