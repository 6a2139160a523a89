import { useEffect, useState, type RefObject } from 'react';

/** More than the tallest window shows. */
const STEP = 60;
/** How far below the window the next rows are drawn. */
const AHEAD = '800px';

/**
 * How many rows of a long list to draw: more before the user gets to their end, by wheel or by
 * keyboard. While there are more, `end` stands below the last one.
 */
export function useGrowingCount(total: number, end: RefObject<Element | null>): number {
  const [count, setCount] = useState(STEP);

  useEffect(() => {
    if (!end.current || count >= total) return undefined;
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) setCount((shown) => shown + STEP);
      },
      { root: end.current.closest('.sb-scroll'), rootMargin: AHEAD },
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [end, count, total]);

  return Math.min(count, total);
}
