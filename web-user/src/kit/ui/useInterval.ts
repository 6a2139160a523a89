import { useEffect } from 'react';
import { useLatest } from './useLatest.ts';

/** Calls the latest `callback` again and again while `enabled`, first after `delayMs`. */
export function useInterval(callback: () => void, delayMs: number, enabled: boolean): void {
  const latest = useLatest(callback);
  useEffect(() => {
    if (!enabled) return undefined;
    const timer = setInterval(() => latest.current(), delayMs);
    return () => clearInterval(timer);
  }, [latest, delayMs, enabled]);
}
