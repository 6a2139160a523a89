/** The pane that becomes the one in use draws its composer only then. */
const DRAWN_AFTER_MS = 30;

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
