import type { ToolPayload } from '@qd/contracts/events.ts';
import type { SessionLog } from '../sessionLog.ts';
import { isRunning } from './history.ts';
import type { PlayedEvent } from './scenario.ts';

export interface Interruptions {
  /** Ends those of the calls that still run. */
  end: (calls: Iterable<ToolPayload>) => void;
  /** Whether an event belongs to a call that was ended, or to the subagent of one. */
  includes: (event: PlayedEvent) => boolean;
}

/** Ends tool calls before their time, and knows them: nothing more may come of them. */
export function createInterruptions(log: SessionLog, now: () => number): Interruptions {
  const ended = new Set<string>();

  return {
    end(calls) {
      for (const call of calls) {
        if (!isRunning(call)) continue;
        const { tool_call_id, tool, subagent } = call;
        ended.add(tool_call_id);
        const end = { state: 'stopped', ended_at: new Date(now()).toISOString() };
        log.append('tool', {
          tool_call_id,
          tool,
          phase: 'failed',
          interrupted: true,
          ...(subagent && { subagent: { ...subagent, ...end } }),
        });
      }
    },
    includes({ payload }) {
      const { tool_call_id: id = '', parent_tool_use_id: parent = '' } =
        payload as Partial<ToolPayload>;
      if (ended.has(parent)) ended.add(id);
      return ended.has(id) || ended.has(parent);
    },
  };
}
