import { useLayoutEffect, useState, type RefObject } from 'react';

const MIN_HEIGHT = 180;
const MAX_HEIGHT = 580;
/** Of the page, below the list and its footer. */
const SPACE_BELOW = 48;

/** How high a list may be so that its footer is in view while the page is scrolled to the top. */
export function useFitListHeight(
  list: RefObject<HTMLElement | null>,
  footer: RefObject<HTMLElement | null>,
): number {
  const [height, setHeight] = useState(MAX_HEIGHT);

  useLayoutEffect(() => {
    const box = list.current;
    if (!box) return undefined;
    const scroller = scrollParent(box);
    let frame = 0;

    function fit(): void {
      if (!box) return;
      const top = box.getBoundingClientRect().top + (scroller?.scrollTop ?? 0);
      const footerHeight = footer.current?.offsetHeight ?? 0;
      const room = window.innerHeight - top - footerHeight - SPACE_BELOW;
      setHeight(Math.round(Math.min(MAX_HEIGHT, Math.max(MIN_HEIGHT, room))));
    }
    // The page around the list grows and shrinks with what stands above it.
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(fit);
    });
    if (scroller) observer.observe(scroller);
    for (const part of scroller?.children ?? []) observer.observe(part);
    window.addEventListener('resize', fit);
    fit();
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
      window.removeEventListener('resize', fit);
    };
  }, [list, footer]);
  return height;
}

function scrollParent(element: HTMLElement): HTMLElement | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return null;
}
