import type { KeyPress } from './watchPage.ts';

/**
 * Plays a key press outside of all fields, and tells whether the page has taken it. Pages get this
 * function's source: it must stand alone.
 */
export function pressKey(key: KeyPress): boolean {
  const event = new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true });
  return !document.body.dispatchEvent(event);
}
