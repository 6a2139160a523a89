import { useEffect, useRef } from 'react';
import { usePageActivity } from '#app/frame/index.ts';
import { useInterval, useLatest } from '#kit/ui/index.ts';

/** Calls back again and again while the page is in sight, and as soon as it comes back there. */
export function useRefresh(refresh: () => unknown, delayMs: number, enabled = true): void {
  const isVisible = usePageActivity().visible;
  useInterval(refresh, delayMs, enabled && isVisible);

  const wasVisible = useRef(isVisible);
  const latest = useLatest(() => enabled && refresh());
  useEffect(() => {
    if (isVisible && !wasVisible.current) latest.current();
    wasVisible.current = isVisible;
  }, [isVisible, latest]);
}
