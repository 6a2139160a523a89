import { lookUp } from '@qd/core/lookUp.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { END_THRESHOLD } from '../list/useRowVirtualizer.ts';
import { createReadMarker } from './readMarker.ts';

/** Tells the service and the sidebar how far the user has read a session, whichever pane it is in. */
export function useReadMarks(sessionId: string, scrollElement: HTMLElement | null): void {
  const { stores, realtime, bus } = useAppServices();

  useEffect(() => {
    if (!scrollElement) return undefined;
    const { sessions, events } = stores;
    const facts = {
      latestSeq: () =>
        Math.max(
          sessions.getState().byId.get(sessionId)?.last_seq ?? 0,
          lookUp(events.getState().bySession, sessionId)?.maxSeq ?? 0,
        ),
      isEndInView: () => !document.hidden && isAtEnd(scrollElement),
    };
    const markers = [
      createReadMarker({
        ...facts,
        listeners: [
          (seq) => {
            realtime.markRead(sessionId, seq);
            return true;
          },
        ],
      }),
      createReadMarker({
        ...facts,
        // What the user looks at doesn't show as new for a moment.
        intervalMs: 0,
        listeners: [
          (seq) => {
            if (!bus.has('session.seen')) return false;
            // The next news tells the sidebar again.
            bus.call('session.seen', { sessionId, seq }).catch(() => {});
            return true;
          },
        ],
      }),
    ];
    const update = () => markers.forEach((marker) => marker.update());

    let frame = 0;
    const onScroll = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(update);
    };
    update();
    scrollElement.addEventListener('scroll', onScroll, { passive: true });
    document.addEventListener('visibilitychange', update);
    const end = joinUndos([sessions.subscribe(update), events.subscribe(update)]);
    return () => {
      for (const marker of markers) marker.stop();
      cancelAnimationFrame(frame);
      scrollElement.removeEventListener('scroll', onScroll);
      document.removeEventListener('visibilitychange', update);
      end();
    };
  }, [sessionId, scrollElement, stores, realtime, bus]);
}

function isAtEnd({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return clientHeight > 0 && scrollHeight - scrollTop - clientHeight <= END_THRESHOLD;
}
