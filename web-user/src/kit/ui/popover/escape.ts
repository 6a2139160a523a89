import { isComposing } from '../../text/composing.ts';

// One press of Escape closes one thing: what opened last.

interface Layer {
  close: () => void;
}

let layers: readonly Layer[] = [];

/** Closes by Escape, until the returned undo runs. Whoever has handled the key before wins. */
export function closeByEscape(close: () => void): () => void {
  const layer = { close };
  if (layers.length === 0) document.addEventListener('keydown', closeTopLayer);
  layers = [...layers, layer];

  return () => {
    layers = layers.filter((other) => other !== layer);
    if (layers.length === 0) document.removeEventListener('keydown', closeTopLayer);
  };
}

function closeTopLayer(event: KeyboardEvent): void {
  // An input method uses the key to drop what is being composed.
  if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return;
  // Prevented, the key neither closes a dialog by itself nor stops the running task.
  event.preventDefault();
  layers.at(-1)?.close();
}
