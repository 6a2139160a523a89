import { useEffect, useState } from 'react';

/** After this time a state that should pass is reported: offline, reconnecting, stopped. */
export const LONG_WAIT_MS = 30_000;

/** Whether the flag has been true for that long without a break. */
export function useDelayedFlag(flag: boolean, delayMs: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);

  useEffect(() => {
    if (!flag) return undefined;
    const timer = setTimeout(() => setHasLasted(true), delayMs);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [flag, delayMs]);

  return flag && hasLasted;
}
