import { useEffect, useRef } from 'react';
import { useLatest } from './useLatest.ts';

/**
 * Calls the latest `callback` again and again while `enabled`, first after `delayMs`. While the promise
 * that it gave is open, it isn't called: loads that take longer than the pause would outdate each other.
 */
export function useInterval(callback: () => unknown, delayMs: number, enabled: boolean): void {
  const latest = useLatest(callback);
  const isWorking = useRef(false);
  useEffect(() => {
    if (!enabled) return undefined;
    function tick(): void {
      if (isWorking.current) return;
      const work = latest.current();
      if (!(work instanceof Promise)) return;
      isWorking.current = true;
      void work.finally(() => {
        isWorking.current = false;
      });
    }
    const timer = setInterval(tick, delayMs);
    return () => clearInterval(timer);
  }, [latest, delayMs, enabled]);
}
