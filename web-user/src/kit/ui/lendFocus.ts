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
