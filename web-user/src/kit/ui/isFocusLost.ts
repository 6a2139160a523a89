/** Nothing has the focus: what had it has gone, and the user hasn't turned to anything else. */
export function isFocusLost(): boolean {
  return !document.activeElement || document.activeElement === document.body;
}
