/**
 * Whether the key belongs to an input method. The one that accepts the composed text may come after
 * the composition has ended, and tells so only by its old code.
 */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229;
}
