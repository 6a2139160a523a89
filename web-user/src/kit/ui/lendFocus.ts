import { hasScreenKeyboard, isWideLayout } from './media.ts';

/** Focuses what the user can't focus, until they go on. There is nothing to press, and so no ring. */
export function lendFocus(element: HTMLElement): void {
  element.tabIndex = -1;
  element.style.outline = 'none';
  element.focus({ preventScroll: true });
  element.addEventListener('blur', function leave() {
    // The window may lose the focus and get it back.
    if (!document.hasFocus()) return;
    element.removeEventListener('blur', leave);
    element.removeAttribute('tabindex');
    element.style.outline = '';
  });
}

/**
 * Gives the focus to where the user goes on, once what had it has gone. A phone would open its keyboard
 * over the page for a field that nobody has touched: there, the box around the field gets it.
 */
export function goOnAt(element: HTMLElement | null | undefined): void {
  const isUnwanted = hasScreenKeyboard() && element?.matches('textarea, input');
  const box = isUnwanted && element?.closest<HTMLElement>('[data-writing], main');
  if (box) lendFocus(box);
  else element?.focus({ preventScroll: true });
}

/**
 * Gives the focus back to what had it before, also to a page to which it was only lent. The controls of
 * a message hand it on to their field: who has chosen there goes on writing. A phone would open its
 * keyboard for that, over what was just chosen.
 */
export function returnFocus(element: Element | null | undefined): void {
  const target = (isWideLayout() && fieldOf(element)) || element;
  if (!(target instanceof HTMLElement)) return;
  // Behind a modal dialog a field keeps the focus in name only, and another `focus` changes nothing.
  if (target === document.activeElement) target.blur();
  if (target.tagName === 'MAIN') lendFocus(target);
  else target.focus({ preventScroll: true });
}

/** `data-writing` marks the box of a message's field, and what stands beside it for the same message. */
function fieldOf(control: Element | null | undefined): HTMLElement | undefined {
  const place = control?.closest('[data-writing]');
  const field =
    place?.querySelector('textarea') ??
    place?.parentElement?.querySelector<HTMLTextAreaElement>('[data-writing] textarea');
  return field?.disabled ? undefined : (field ?? undefined);
}
