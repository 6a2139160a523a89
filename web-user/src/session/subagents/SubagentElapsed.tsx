import { useServiceNow } from '#app/useServiceNow.ts';
import { useT } from '#kit/text/useT.ts';
import { subagentDuration } from './subagentDuration.ts';

export interface SubagentElapsedProps {
  /** Both in epoch milliseconds. */
  start: number;
  end?: number;
}

/** How long a subagent has worked. Ticks until it has an end. */
export function SubagentElapsed({ start, end }: SubagentElapsedProps) {
  const t = useT();
  const nowMs = useServiceNow(250, end === undefined);
  return <span data-testid="subagent-elapsed">{subagentDuration((end ?? nowMs) - start, t)}</span>;
}
