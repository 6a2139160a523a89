import { useEffect, useMemo, useRef, useState, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { FindMatch } from './findMatches.ts';
import { createFindPaint } from './findPaint.ts';
import type { FindTarget } from './findTarget.ts';
import { isBelowBar, scrollToMatch } from './matchPlace.ts';

export interface MatchInViewOptions {
  target: FindTarget;
  query: string;
  matches: readonly FindMatch[];
  current: FindMatch | undefined;
  /** Another object whenever the user chooses, even if it is the same match. */
  chosen: unknown;
  bar: RefObject<HTMLElement | null>;
}

/** The list has come to rest when it hasn't scrolled for so long. */
const AT_REST_MS = 100;

/**
 * Brings a match into view when it is chosen, and paints all that are in the page. Tells whether the bar
 * would cover the current one.
 */
export function useMatchInView(options: MatchInViewOptions): boolean {
  const { target, query, matches, current, chosen, bar } = options;
  const { container, keys, reveal } = target;
  const index = useMemo(() => (current ? keys.indexOf(current.rowKey) : -1), [keys, current]);
  const latest = useLatest({ target, index, occurrence: current?.occurrence ?? 0, reveal });
  const [paint] = useState(createFindPaint);
  const [isCovered, setIsCovered] = useState(false);
  const isOnTheWay = useRef(false);

  useEffect(() => {
    if (!chosen || latest.current.index === -1) return;
    latest.current.reveal(latest.current.index);
    isOnTheWay.current = true;
  }, [latest, chosen]);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const repaint = () => {
      const match = paint.paint(latest.current.target, query, latest.current);
      setIsCovered(match !== undefined && bar.current !== null && isBelowBar(bar.current, match));
      clearTimeout(timer);
      if (!match || !isOnTheWay.current) return;
      timer = setTimeout(() => {
        isOnTheWay.current = false;
        scrollToMatch(container, match);
      }, AT_REST_MS);
    };
    // The list needs a frame to bring rows into the page.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(repaint);
    });
    const onScroll = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(repaint);
    };
    container.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
      container.removeEventListener('scroll', onScroll);
    };
  }, [paint, container, latest, bar, query, matches, index, chosen]);

  useEffect(() => paint.clear, [paint]);
  return isCovered;
}
