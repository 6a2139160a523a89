import { useEffect, type RefObject } from 'react';
import { useLatest } from '../useLatest.ts';
import { closeByEscape } from './escape.ts';

const OPEN_EVENT = 'qd:pop-open';

type ElementRef = RefObject<Element | null>;

export interface DismissOptions {
  /** `false` leaves Escape to the caller. */
  escape?: boolean;
  /** Gets the focus after an Escape from inside. */
  focusBack?: RefObject<HTMLElement | null>;
}

/**
 * Closes an open popover when the user turns to something else: a press outside, Escape, a click
 * into an embedded page, another popover. `inside` names its elements and its trigger.
 */
export function useDismiss(
  open: boolean,
  close: () => void,
  inside: readonly ElementRef[],
  { escape = true, focusBack }: DismissOptions = {},
): void {
  const latest = useLatest({ close, inside, focusBack });

  useEffect(() => {
    if (!open) return undefined;
    const isInside = (node: EventTarget | null) =>
      latest.current.inside.some(({ current }) => current?.contains(node as Node | null));
    const token = announceOpening();

    const undoEscape = escape
      ? closeByEscape(() => {
          const hadFocus = isInside(document.activeElement);
          latest.current.close();
          if (hadFocus) latest.current.focusBack?.current?.focus();
        })
      : undefined;

    function closeByPress({ target }: PointerEvent): void {
      if (!isInside(target)) latest.current.close();
    }

    let look: ReturnType<typeof setTimeout> | undefined;
    function closeByFrame(): void {
      // The focused element is known only after the window has lost its focus.
      look = setTimeout(() => {
        if (document.activeElement instanceof HTMLIFrameElement) latest.current.close();
      }, 0);
    }

    function closeByOther(event: Event): void {
      if ((event as CustomEvent<unknown>).detail !== token) latest.current.close();
    }

    document.addEventListener('pointerdown', closeByPress, true);
    window.addEventListener('blur', closeByFrame);
    document.addEventListener(OPEN_EVENT, closeByOther);
    return () => {
      undoEscape?.();
      clearTimeout(look);
      document.removeEventListener('pointerdown', closeByPress, true);
      window.removeEventListener('blur', closeByFrame);
      document.removeEventListener(OPEN_EVENT, closeByOther);
    };
  }, [open, escape, latest]);
}

export function closeAllPopovers(): void {
  announceOpening();
}

/** Every popover but the owner of the returned token closes. */
function announceOpening(): object {
  const token = {};
  document.dispatchEvent(new CustomEvent(OPEN_EVENT, { detail: token }));
  return token;
}
