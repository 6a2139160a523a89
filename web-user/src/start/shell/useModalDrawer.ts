import { useLayoutEffect, useRef, type RefObject } from 'react';
import { closeByEscape, lendFocus, returnFocus, useLatest } from '#kit/ui/index.ts';

/** Gives the keyboard to a drawer while it lies over the page, and back to where it was after that. */
export function useModalDrawer(
  drawer: RefObject<HTMLElement | null>,
  isOpen: boolean,
  onClose: () => void,
): void {
  const latestClose = useLatest(onClose);
  const cameFrom = useRef<Element>(null);

  useLayoutEffect(() => {
    if (!isOpen) {
      // Not earlier: until now the page took no focus.
      if (cameFrom.current) giveFocusBack(cameFrom.current);
      cameFrom.current = null;
      return undefined;
    }
    cameFrom.current = document.activeElement;
    drawer.current?.querySelector<HTMLElement>('a, button')?.focus();
    return closeByEscape(() => latestClose.current());
  }, [drawer, isOpen, latestClose]);
}

/** The page gets it when what had it before takes it no more, as on the way to another page. */
function giveFocusBack(element: Element): void {
  returnFocus(element);
  const page = document.querySelector('main');
  const isTaken = document.activeElement === element && element !== document.body;
  if (!isTaken && page) lendFocus(page);
}
