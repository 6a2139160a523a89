import { useEffect, type RefObject } from 'react';

/** Takes a card out of sight while it lies over what has the focus. */
export function useStepAside(card: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    function follow({ target }: FocusEvent): void {
      const { current: element } = card;
      if (!element || !(target instanceof Element)) return;
      const isInTheWay = !element.contains(target) && isSmall(target) && overlap(element, target);
      element.toggleAttribute('data-aside', isInTheWay);
    }
    document.addEventListener('focusin', follow);
    return () => document.removeEventListener('focusin', follow);
  }, [card]);
}

/** A control, and not the transcript around it. */
function isSmall(element: Element): boolean {
  return element.matches('a, button, input, [role="button"]');
}

function overlap(one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
