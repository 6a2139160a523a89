/** Focuses what the user can't focus, until they go on. */
export function lendFocus(element: HTMLElement): void {
  element.tabIndex = -1;
  element.focus({ preventScroll: true });
  element.addEventListener('blur', function leave() {
    // The window may lose the focus and get it back.
    if (!document.hasFocus()) return;
    element.removeEventListener('blur', leave);
    element.removeAttribute('tabindex');
  });
}

/** Gives the focus back to what had it before, also to a page to which it was only lent. */
export function returnFocus(element: Element | null | undefined): void {
  if (!(element instanceof HTMLElement)) return;
  if (element.tagName === 'MAIN') lendFocus(element);
  else element.focus({ preventScroll: true });
}
