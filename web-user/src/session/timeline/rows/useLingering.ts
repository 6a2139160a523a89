import { useEffect, useState } from 'react';
import { cssTimeVar } from '#kit/ui/index.ts';

/**
 * Whether something lasts, or has ended only a moment ago. The moment is a time of the style sheet,
 * so that what leaves the page has been closed before.
 */
export function useLingering(
  lasts: boolean,
  time: string,
  fallbackMs: number,
  /** It has lasted until now, somewhere else. */
  isTakenOver = false,
): boolean {
  const [lingers, setLingers] = useState(lasts || isTakenOver);
  if (lasts && !lingers) setLingers(true);

  useEffect(() => {
    if (lasts || !lingers) return undefined;
    const timer = setTimeout(() => setLingers(false), cssTimeVar(time, fallbackMs));
    return () => clearTimeout(timer);
  }, [lasts, lingers, time, fallbackMs]);

  return lingers;
}
