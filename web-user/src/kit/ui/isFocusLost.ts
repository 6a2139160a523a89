/** Nothing has the focus: what had it has gone, and the user hasn't turned to anything else. */
export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  // The page as a whole gets the focus in place of what led to it.
  return !activeElement || activeElement === body || activeElement.tagName === 'MAIN';
}
