import { selectEventWindow } from '@qd/core/stores/events.ts';
import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { createOlderHistoryLoader, type OlderHistoryLoader } from './olderHistory.ts';

/** How near to the top, in heights of the view, the user comes before the next page is loaded. */
const NEAR_TOP = 1.5;

/** Loads older rows as the user scrolls up. Tells whether there are any left. */
export function useOlderHistory(
  sessionId: string,
  scrollElement: HTMLElement | null,
  rowCount: number,
): boolean {
  const { stores, realtime } = useAppServices();
  const window = useStore(stores.events, selectEventWindow(sessionId));
  const hasMore = window?.hasMoreBefore ?? false;
  const loader = useRef<OlderHistoryLoader>(null);

  useEffect(() => {
    if (!hasMore || !scrollElement) return undefined;
    const { update, stop } = (loader.current = createOlderHistoryLoader({
      load: () => realtime.loadOlder(sessionId),
      isNearTop: () => {
        const { clientHeight, scrollTop } = scrollElement;
        return clientHeight > 0 && scrollTop <= NEAR_TOP * clientHeight;
      },
    }));
    scrollElement.addEventListener('scroll', update, { passive: true });
    return () => {
      stop();
      scrollElement.removeEventListener('scroll', update);
    };
  }, [sessionId, scrollElement, hasMore, realtime]);

  // New rows may have moved the view away from the top, or back to it.
  useEffect(() => {
    const frame = requestAnimationFrame(() => loader.current?.update());
    return () => cancelAnimationFrame(frame);
  }, [scrollElement, rowCount, window?.minSeq]);

  return hasMore;
}
