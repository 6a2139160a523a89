import type { ToolPayload } from '@qd/contracts/events.ts';

export function isFailedTool({ phase, exit_code }: Pick<ToolPayload, 'phase' | 'exit_code'>) {
  return phase === 'failed' || Boolean(exit_code);
}

/** Whether a call is at work. A subagent in the background is nobody's current step. */
export function isToolRunning({ phase, subagent }: Pick<ToolPayload, 'phase' | 'subagent'>) {
  if (subagent?.background) return false;
  return phase === 'started' || phase === 'output' || subagent?.state === 'running';
}
