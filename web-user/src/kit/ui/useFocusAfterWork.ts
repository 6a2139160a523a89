import { useImperativeHandle, useLayoutEffect, useRef, type Ref, type RefObject } from 'react';
import { isFocusLost } from './isFocusLost.ts';

/**
 * A button loses the focus while its work disables it. It gets the focus back when the work is done,
 * unless the user has gone on to something else. A button that goes with its work, as the one that
 * loads the last part of a list, leaves the focus to what stands beside it. Returns the ref for the
 * button.
 */
export function useFocusAfterWork(
  isWorking: boolean,
  ref: Ref<HTMLButtonElement> | undefined,
): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const hadFocus = useRef(false);
  useImperativeHandle(ref, () => button.current!, []);

  useLayoutEffect(() => {
    if (isWorking) {
      // The browser takes the focus away only after this.
      hadFocus.current = document.activeElement === button.current;
    } else if (hadFocus.current) {
      hadFocus.current = false;
      if (isFocusLost()) button.current?.focus({ preventScroll: true });
    }
  }, [isWorking]);

  useLayoutEffect(() => {
    const element = button.current;
    return () => {
      if (hadFocus.current && element) leaveToNeighbour(element);
    };
  }, []);

  return button;
}

const STOPS = ':is(button, input, select, textarea):enabled, a[href]';

function leaveToNeighbour(button: HTMLElement): void {
  let group = button.parentElement;
  while (group && group.querySelectorAll(STOPS).length === 0) group = group.parentElement;
  const stops = [...(group?.querySelectorAll<HTMLElement>(STOPS) ?? [])];
  const isBefore = (stop: HTMLElement) =>
    (button.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
  const next = stops.findLast(isBefore) ?? stops[0];
  // Whoever has a better place for the focus comes first.
  setTimeout(() => {
    if (next?.isConnected && isFocusLost()) next.focus({ preventScroll: true });
  }, 0);
}
