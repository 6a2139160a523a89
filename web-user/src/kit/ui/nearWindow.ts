import { useLayoutEffect, useState, type RefObject } from 'react';

/** How far beyond the visible part of the list something is drawn. */
const AHEAD = '800px';

/** Calls the listener once, as soon as the element comes near the visible part of the list. */
export type WatchNearness = (element: Element, onNear: () => void) => () => void;

/** One observer for all that a list draws later. The selector names what scrolls around the list. */
export function createNearnessWatch(scroller: string): WatchNearness {
  const listeners = new Map<Element, () => void>();
  let observer: IntersectionObserver | undefined;

  return (element, onNear) => {
    observer ??= new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (isIntersecting) listeners.get(target)?.();
        }
      },
      { root: element.closest(scroller), rootMargin: AHEAD },
    );
    listeners.set(element, onNear);
    observer.observe(element);
    return () => {
      listeners.delete(element);
      observer?.unobserve(element);
    };
  };
}

/** Whether it is time to draw what stands in the element. Whatever is drawn stays. */
export function useNearWindow(
  watch: WatchNearness,
  element: RefObject<Element | null>,
  isNearAtFirst: boolean,
): boolean {
  const [isNear, setNear] = useState(isNearAtFirst);
  useLayoutEffect(
    () => (isNear || !element.current ? undefined : watch(element.current, () => setNear(true))),
    [isNear, element, watch],
  );
  return isNear;
}

/** As many rows of one line as the tallest window shows. */
const STEP = 60;

/**
 * How many rows of a long list to draw: more before the user gets to their end, by wheel or by
 * keyboard. While there are more, `end` stands below the last one.
 */
export function useGrowingCount(
  watch: WatchNearness,
  end: RefObject<Element | null>,
  total: number,
  step = STEP,
): number {
  const [count, setCount] = useState(step);
  useLayoutEffect(
    () =>
      count >= total || !end.current
        ? undefined
        : watch(end.current, () => setCount((shown) => shown + step)),
    [count, total, end, watch, step],
  );
  return Math.min(count, total);
}
