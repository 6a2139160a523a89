import type { SubagentRecord, ToolPayload } from '@qd/contracts/events.ts';

export type SubagentStatus = 'run' | 'done' | 'failed' | 'stopped' | 'queued' | 'wait';

const STATUS_OF_STATE = new Map<SubagentRecord['state'], SubagentStatus>([
  ['running', 'run'],
  ['completed', 'done'],
  ['failed', 'failed'],
  ['stopped', 'stopped'],
  ['queued', 'queued'],
  ['waiting', 'wait'],
]);

/** Where a subagent stands: by its own state, or, without a known one, by the phase of its call. */
export function subagentStatus(tool: ToolPayload): SubagentStatus {
  const status = STATUS_OF_STATE.get(tool.subagent?.state);
  if (status) return status;
  if (tool.phase === 'failed') return 'failed';
  return tool.phase === 'finished' ? 'done' : 'run';
}

export function isSubagentEnded(status: SubagentStatus): boolean {
  return status === 'done' || status === 'stopped' || status === 'failed';
}
