/** Gives the focus of a row that is about to go to the row beside it. */
export function leaveRow(button: HTMLElement): void {
  const row = button.closest('li, .srow');
  const beside = [row?.nextElementSibling, row?.previousElementSibling];
  const next = beside.map((one) => one?.querySelector('button')).find(Boolean);
  next?.focus();
}
