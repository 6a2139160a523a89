import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react';
import { goOnAt, isFocusLost } from '#kit/ui/index.ts';
import { PAGE_MARKS } from '../shortcuts/index.ts';

/**
 * A card takes its buttons with it. Whoever pressed one of them by key goes on at the next card, else
 * where they write.
 */
export function useFocusAfterNotice(
  region: RefObject<HTMLElement | null>,
  items: readonly object[],
) {
  const isInsideByKey = useRef(false);

  useLayoutEffect(() => {
    const element = region.current;
    if (!element || !isInsideByKey.current || !isFocusLost()) return;
    isInsideByKey.current = false;
    const page = element.closest(`[${PAGE_MARKS.pane}], .page`);
    const next =
      [...element.querySelectorAll<HTMLElement>('.ce button')].at(-1) ??
      page?.querySelector<HTMLElement>('[data-kb="composer"]');
    goOnAt(next);
  }, [region, items]);

  return {
    onFocus: ({ target }: FocusEvent) => {
      isInsideByKey.current = target.matches(':focus-visible');
    },
    onBlur: () => {
      isInsideByKey.current = false;
    },
  };
}
