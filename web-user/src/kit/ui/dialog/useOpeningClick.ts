import { useRef, type MouseEvent } from 'react';

/**
 * Whoever opens a dialog by a double click presses a second time when it is there already. That press
 * does nothing: neither to the dialog, nor to its focus, nor to the button that now stands there.
 */
export function useOpeningClick() {
  const isPressed = useRef(false);
  const isSecondHalf = useRef(false);

  return {
    onMouseDownCapture(event: MouseEvent): void {
      isSecondHalf.current = !isPressed.current && event.detail > 1;
      isPressed.current = true;
      if (isSecondHalf.current) drop(event);
    },
    onClickCapture(event: MouseEvent): void {
      if (isSecondHalf.current && event.detail > 1) drop(event);
    },
  };
}

function drop(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
