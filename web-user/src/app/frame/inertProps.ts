/** Attributes of a region that is there but can't be used now, by no pointer, key or reader. */
export function inertProps(isInert: boolean): { inert?: true; 'aria-hidden'?: true } {
  return isInert ? { inert: true, 'aria-hidden': true } : {};
}
