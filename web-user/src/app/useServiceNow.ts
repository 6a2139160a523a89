import { serviceNow } from '@qd/browser/serviceClock.ts';
import { useState } from 'react';
import { useInterval } from '#kit/ui/index.ts';

/** The service's time, in steps of so many milliseconds for as long as the clock runs. */
export function useServiceNow(stepMs: number, runs = true): number {
  const [clock, setClock] = useState(() => ({ runs, nowMs: serviceNow() }));
  // One that starts again shows no time from before.
  if (clock.runs !== runs) setClock({ runs, nowMs: runs ? serviceNow() : clock.nowMs });
  useInterval(() => setClock({ runs, nowMs: serviceNow() }), stepMs, runs);
  return clock.nowMs;
}
