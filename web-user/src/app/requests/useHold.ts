import { useEffect, useState } from 'react';

const DOCK_SWITCH_HOLD_MS = 600;

/**
 * True for a moment after a request has come into view by itself, and after each of the `changes`
 * that puts another one in its place. A click or key that was meant for what stood there before does
 * nothing then.
 */
export function useHold(changes = 0): boolean {
  const [released, setReleased] = useState<number>();

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Counted from when it is drawn. A page that is busy or hidden draws later.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setReleased(changes), DOCK_SWITCH_HOLD_MS);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [changes]);

  return released !== changes;
}
