import { useImperativeHandle, useLayoutEffect, useRef, type Ref, type RefObject } from 'react';
import { isFocusLost } from './isFocusLost.ts';

/**
 * A button loses the focus while its work disables it. It gets the focus back when the work is done,
 * unless the user has gone on to something else. Returns the ref for the button.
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

  return button;
}
