/** Gives the focus of a row that is about to go to the row beside it, else to `fallback`. */
export function leaveRow(button: HTMLElement, fallback?: HTMLElement | null): void {
  const row = button.closest('li, .srow');
  const beside = [row?.nextElementSibling, row?.previousElementSibling];
  const next = beside.map((one) => one?.querySelector('button')).find(Boolean) ?? fallback;
  next?.focus();
}
