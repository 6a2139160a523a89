/** What the user chooses in a dialog of the system goes to this part of the page. */
let dialog: { asker: Element; closed: Promise<unknown> } | undefined;

export function noteSystemDialog(asker: Element, closed: Promise<unknown>): void {
  dialog = { asker, closed };
}

export function openFileDialog(input: HTMLInputElement): void {
  const { promise, resolve } = Promise.withResolvers<void>();
  // Those who are told what was chosen come first.
  const close = () => setTimeout(resolve);
  input.addEventListener('change', close, { once: true });
  input.addEventListener('cancel', close, { once: true });
  noteSystemDialog(input, promise);
  input.click();
}

/** Whoever takes the page away by itself waits for this: what is being chosen would be lost with it. */
export async function systemDialogClosed(page: Element | null): Promise<void> {
  if (dialog && page?.contains(dialog.asker)) await dialog.closed;
}
