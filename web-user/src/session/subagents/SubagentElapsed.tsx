import { serviceNow } from '@qd/browser/serviceClock.ts';
import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useInterval } from '#kit/ui/index.ts';
import { subagentDuration } from './subagentDuration.ts';

export interface SubagentElapsedProps {
  /** Both in epoch milliseconds. */
  start: number;
  end?: number;
}

/** How long a subagent has worked. Ticks until it has an end. */
export function SubagentElapsed({ start, end }: SubagentElapsedProps) {
  const t = useT();
  const [nowMs, setNowMs] = useState(Date.now);
  useInterval(() => setNowMs(serviceNow()), 250, end === undefined);
  return <span data-testid="subagent-elapsed">{subagentDuration((end ?? nowMs) - start, t)}</span>;
}
