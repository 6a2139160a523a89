/**
 * A time that the style sheet also uses, in milliseconds, so that a timer ends together with its
 * transition. `fallback` serves where the property is missing or is no time.
 */
export function cssTimeVar(name: string, fallback: number): number {
  if (typeof document === 'undefined' || typeof getComputedStyle === 'undefined') return fallback;
  const value = getComputedStyle(document.documentElement).getPropertyValue(name);
  const [, amount, unit] = /^\s*(-?(?:\d+\.?\d*|\.\d+))\s*(ms|s)?\s*$/i.exec(value) ?? [];
  const time = Number(amount) * (unit?.toLowerCase() === 's' ? 1000 : 1);
  return Number.isFinite(time) && time >= 0 ? time : fallback;
}

/** Whether the system asks for reduced motion, at this moment. */
export function prefersReducedMotion(): boolean {
  return (
    typeof matchMedia !== 'undefined' && matchMedia('(prefers-reduced-motion: reduce)').matches
  );
}
