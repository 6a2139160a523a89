import { useImperativeHandle, useLayoutEffect, useRef, type Ref, type RefObject } from 'react';
import { isFocusLost } from './writing.ts';
import { leaveFocusBeside } from './leaveFocusBeside.ts';

/**
 * A button loses the focus while its work disables it. It gets the focus back when the work is done,
 * unless the user has gone on to something else. A button that goes, with its work or its row, leaves
 * the focus to what stands beside it. Returns the ref for the button.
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
    let wasPressed = false;
    element?.addEventListener('click', () => void (wasPressed = true), { once: true });
    return () => {
      if (!element) return;
      if (hadFocus.current) leaveFocusBeside(element, isFocusLost, wasPressed);
      // For the keyboard. After a click, the next key is for the page.
      else if (element.matches(':focus-visible')) leaveFocusBeside(element, hasNoFocus, wasPressed);
    };
  }, []);

  return button;
}

/** The page as a whole may have got the focus on purpose. */
function hasNoFocus(): boolean {
  return document.activeElement === document.body;
}
