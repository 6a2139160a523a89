import { selectRows } from '@qd/core/stores/rows.ts';
import { useEffect, useState, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { HiddenRequest } from '#app/requests/index.ts';
import { PAGE_MARKS } from '#app/shortcuts/index.ts';
import { JumpToLatestButton } from '#kit/ui/index.ts';
import { useCardRequest } from '../approvals/index.ts';
import { scrollToTimelineItem, type TimelineHandle } from '../timeline/index.ts';

/** The end of a transcript counts as out of view from here on, in pixels. */
const AWAY_PX = 120;
/** So much of a request tells that it is there. */
const SEEN_PX = 40;

export interface JumpDockProps {
  sessionId: string;
  timeline: RefObject<TimelineHandle | null>;
  /** Of the timeline, once that is laid out. */
  scrollElement: HTMLElement | null;
  /** The agent is writing. */
  busy: boolean;
}

/**
 * Leads back to the end of the transcript when that is out of view, or to the request in it that waits
 * for the user. Stands in the dock, above it.
 */
export function JumpDock({ sessionId, timeline, scrollElement, busy }: JumpDockProps) {
  const { stores } = useAppServices();
  const request = useCardRequest(sessionId);
  const isAway = useView(scrollElement, isEndAway);
  const isHidden = useView(request === undefined ? null : scrollElement, isRequestAway);

  function showRequest(): void {
    const rows = selectRows(sessionId)(stores.rows.getState());
    const row = rows.findLast((one) => one.kind === 'approval' && one.approvalId === request);
    if (!row || !timeline.current?.scrollToKey(row.key)) return;
    scrollToTimelineItem(timeline.current, row.key);
  }

  if (isHidden) return <HiddenRequest onShow={showRequest} />;
  return (
    <JumpToLatestButton
      visible={isAway}
      busy={busy && isAway}
      onClick={() => timeline.current?.scrollToEnd()}
    />
  );
}

function isEndAway({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return scrollHeight - scrollTop - clientHeight > AWAY_PX;
}

/** A request far away isn't even drawn. */
function isRequestAway(scroller: HTMLElement): boolean {
  const view = scroller.getBoundingClientRect();
  const cards = [...scroller.querySelectorAll(`[${PAGE_MARKS.pendingRequest}]`)];
  return !cards.some((card) => {
    const { top, bottom } = card.getBoundingClientRect();
    return top < view.bottom - SEEN_PX && bottom > view.top + SEEN_PX;
  });
}

/** What holds of the view, wherever that is scrolled. False without one. */
function useView(element: HTMLElement | null, holds: (element: HTMLElement) => boolean): boolean {
  const [isSo, setIsSo] = useState(false);
  useEffect(() => {
    if (!element) return undefined;
    const check = () => setIsSo(holds(element));
    element.addEventListener('scroll', check, { passive: true });
    // Parts that open push the end away without scrolling.
    const observer = new ResizeObserver(check);
    for (const box of [element, ...element.children]) observer.observe(box);
    return () => {
      element.removeEventListener('scroll', check);
      observer.disconnect();
      setIsSo(false);
    };
  }, [element, holds]);
  return isSo;
}
