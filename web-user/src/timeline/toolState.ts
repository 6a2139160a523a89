/*
 * Counts a tool as failed by phase or nonzero exit code.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';

export function isFailedTool({ phase, exit_code }: Pick<ToolPayload, 'phase' | 'exit_code'>) {
  return phase === 'failed' || Boolean(exit_code);
}
