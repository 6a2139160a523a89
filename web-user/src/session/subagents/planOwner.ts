import { useMemo } from 'react';
import { useSubagentLabels, type SubagentLabel } from './useSubagentViews.ts';

/** The name of the subagent that works on a step of the agent's plan, or did: the latest whose task names it. */
export function planStepOwner(
  subagents: readonly Pick<SubagentLabel, 'name' | 'task'>[],
  step: string,
): string | undefined {
  const wanted = plain(step);
  if (!wanted) return undefined;
  return subagents.findLast(({ task }) => {
    const own = plain(task);
    return own !== '' && (own.includes(wanted) || wanted.includes(own));
  })?.name;
}

function plain(text: string): string {
  return text
    .toLowerCase()
    .replace(/[\s.。]+$/, '')
    .trim();
}

/** For the plans of a chat. The same object while the subagents work. */
export function usePlanOwner(sessionId: string): { owner: (step: string) => string | undefined } {
  const subagents = useSubagentLabels(sessionId);
  return useMemo(() => ({ owner: (step) => planStepOwner(subagents, step) }), [subagents]);
}
