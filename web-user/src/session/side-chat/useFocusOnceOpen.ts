import { useCallback, useEffect, useRef, type RefObject } from 'react';

/**
 * Puts the focus into the pane's text as soon as it can be written in. Opening takes a moment: a user
 * who has typed or pointed elsewhere meanwhile stays there. Returns how to ask for it once more.
 */
export function useFocusOnceOpen(
  pane: RefObject<HTMLElement | null>,
  isOpen: boolean,
  isAsked: boolean,
): () => void {
  const isAwaited = useRef(isAsked);

  useEffect(() => {
    const leave = () => {
      isAwaited.current = false;
    };
    const options = { capture: true };
    window.addEventListener('keydown', leave, options);
    window.addEventListener('pointerdown', leave, options);
    return () => {
      window.removeEventListener('keydown', leave, options);
      window.removeEventListener('pointerdown', leave, options);
    };
  }, []);

  const focus = useCallback(() => {
    isAwaited.current = false;
    pane.current?.querySelector('textarea')?.focus();
  }, [pane]);

  useEffect(() => {
    if (isOpen && isAwaited.current) focus();
  }, [isOpen, focus]);

  return () => {
    if (isOpen) focus();
    else isAwaited.current = true;
  };
}
