import type { ToolPayload } from '@qd/contracts/events.ts';
import { isInterrupted } from '#app/sessions/index.ts';

/** Whether a call went wrong. One that ended with its turn did nothing wrong. */
export function isFailedTool(tool: Pick<ToolPayload, 'phase' | 'exit_code' | 'interrupted'>) {
  return !isInterrupted(tool) && (tool.phase === 'failed' || Boolean(tool.exit_code));
}

/** Whether a call is at work. A subagent in the background is nobody's current step. */
export function isToolRunning({ phase, subagent }: Pick<ToolPayload, 'phase' | 'subagent'>) {
  if (subagent?.background) return false;
  return phase === 'started' || phase === 'output' || subagent?.state === 'running';
}
