import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react';
import { PAGE_MARKS } from '#app/shortcuts/index.ts';
import { goOnAt, isFocusLost, useLatest } from '#kit/ui/index.ts';

/**
 * Answered requests take their buttons with them, and the focus. It goes on to the title of the next
 * one, or to the composer after the last, unless that one ended without the user: then the next key was
 * meant for it, and must not send a message. Returns what the dock listens with.
 */
export function useFocusKeeper(
  dock: RefObject<HTMLElement | null>,
  title: RefObject<HTMLElement | null>,
  shownId: string,
  isAnswered: () => boolean,
) {
  const isInside = useRef(false);
  const latest = useLatest({ isAnswered });

  useLayoutEffect(() => {
    if (isInside.current && isFocusLost()) title.current?.focus({ preventScroll: true });
  }, [title, shownId]);

  useLayoutEffect(() => {
    const isGone = () => !latest.current.isAnswered();
    const pane = dock.current?.closest(`[${PAGE_MARKS.pane}]`) ?? document;
    return () => {
      if (!isInside.current || isGone()) return;
      // The dock still stands in the page.
      queueMicrotask(() => {
        const composer = pane.querySelector<HTMLElement>('[data-kb="composer"]');
        if (isFocusLost()) goOnAt(composer);
      });
    };
  }, [dock, latest]);

  return {
    onFocus: () => {
      isInside.current = true;
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      isInside.current = currentTarget.contains(relatedTarget);
    },
  };
}
