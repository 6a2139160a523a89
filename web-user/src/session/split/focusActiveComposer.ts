/** By then the pane is in use, and the browser has put the focus where it would have it. */
const DRAWN_AFTER_MS = 30;

/** The words go into the text field that was pressed in a pane out of use, which takes no press by itself. */
export function focusPressedField({ clientX, clientY }: MouseEvent): void {
  setTimeout(() => {
    const pressed = document.elementFromPoint(clientX, clientY);
    const field =
      pressed?.closest<HTMLElement>('textarea, input') ??
      pressed?.closest('.cp')?.querySelector('textarea');
    field?.focus({ preventScroll: true });
  }, DRAWN_AFTER_MS);
}

/** Puts the cursor where the user writes in the pane in use, once that is drawn. */
export function focusActiveComposer(): void {
  setTimeout(
    () =>
      document
        .querySelector<HTMLElement>('[data-pane-active] [data-kb="composer"]')
        ?.focus({ preventScroll: true }),
    DRAWN_AFTER_MS,
  );
}
