/** In a dock the first one stands in its head, and never answers anything. */
export function focusFirstButton(dock: Element | null | undefined): void {
  dock
    ?.querySelector<HTMLElement>('button:not(:disabled, [aria-disabled="true"])')
    ?.focus({ preventScroll: true });
}
