import { useEffect, useState, type RefObject } from 'react';
import { JumpToLatestButton } from '#kit/ui/index.ts';
import type { TimelineHandle } from '../timeline/index.ts';

/** The end of a transcript counts as out of view from here on, in pixels. */
const AWAY_PX = 120;

export interface JumpDockProps {
  timeline: RefObject<TimelineHandle | null>;
  /** Of the timeline, once that is laid out. */
  scrollElement: HTMLElement | null;
  /** The agent is writing. */
  busy: boolean;
}

/** Leads back to the end of the transcript when that is out of view. Stands in the dock, above it. */
export function JumpDock({ timeline, scrollElement, busy }: JumpDockProps) {
  const isAway = useIsAway(scrollElement);
  return (
    <JumpToLatestButton
      visible={isAway}
      busy={busy && isAway}
      onClick={() => timeline.current?.scrollToEnd()}
    />
  );
}

function useIsAway(element: HTMLElement | null): boolean {
  const [isAway, setIsAway] = useState(false);
  useEffect(() => {
    if (!element) return undefined;
    const check = () => {
      const { scrollHeight, scrollTop, clientHeight } = element;
      setIsAway(scrollHeight - scrollTop - clientHeight > AWAY_PX);
    };
    element.addEventListener('scroll', check, { passive: true });
    // Parts that open push the end away without scrolling.
    const observer = new ResizeObserver(check);
    for (const box of [element, ...element.children]) observer.observe(box);
    return () => {
      element.removeEventListener('scroll', check);
      observer.disconnect();
    };
  }, [element]);
  return isAway;
}
