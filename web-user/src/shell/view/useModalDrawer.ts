import { useLayoutEffect, type RefObject } from 'react';
import { closeByEscape, useLatest } from '../../ui/index.ts';

/** Gives the keyboard to a drawer while it lies over the page, and back to where it was after that. */
export function useModalDrawer(
  drawer: RefObject<HTMLElement | null>,
  isOpen: boolean,
  onClose: () => void,
): void {
  const latestClose = useLatest(onClose);
  useLayoutEffect(() => {
    if (!isOpen) return undefined;
    const cameFrom = document.activeElement;
    drawer.current?.querySelector<HTMLElement>('button, a')?.focus();
    const undoEscape = closeByEscape(() => latestClose.current());
    return () => {
      undoEscape();
      if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
    };
  }, [drawer, isOpen, latestClose]);
}
