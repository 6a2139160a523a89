import { useLayoutEffect, type RefObject } from 'react';

/** Keeps pointer, keys and readers out of all that an element covers, but for what is announced. */
export function useAloneOnPage(ref: RefObject<HTMLElement | null>, enabled: boolean): void {
  useLayoutEffect(() => {
    if (!enabled) return undefined;
    const covered: Element[] = [];
    for (let element = ref.current; element?.parentElement; element = element.parentElement) {
      for (const other of element.parentElement.children) {
        const isFree = other !== element && !other.matches('[inert], [role="status"], head');
        if (isFree) covered.push(other);
      }
    }
    for (const element of covered) element.setAttribute('inert', '');
    return () => covered.forEach((element) => element.removeAttribute('inert'));
  }, [ref, enabled]);
}
