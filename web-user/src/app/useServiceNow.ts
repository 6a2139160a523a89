import { serviceNow } from '@qd/browser/serviceClock.ts';
import { useState } from 'react';
import { useInterval } from '#kit/ui/index.ts';

/** The service's time, in steps of so many milliseconds for as long as the clock runs. */
export function useServiceNow(stepMs: number, runs = true): number {
  const [nowMs, setNowMs] = useState(serviceNow);
  useInterval(() => setNowMs(serviceNow()), stepMs, runs);
  return nowMs;
}
