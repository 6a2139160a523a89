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

export interface SlideOptions {
  /** How far from its place the element has been, in pixels. */
  x?: number;
  y?: number;
  /** The time that it takes, as the style sheets name it. */
  time?: '--tv-duration-moderate' | '--tv-duration-slow';
}

/** Lets an element that has just moved slide to its place from where it was. */
export function slideFrom(
  element: Element,
  { x = 0, y = 0, time = '--tv-duration-moderate' }: SlideOptions,
): void {
  if ((x === 0 && y === 0) || prefersReducedMotion()) return;
  const easing = getComputedStyle(element).getPropertyValue('--tv-ease-out').trim() || 'ease-out';
  const duration = cssTimeVar(time, 250);
  element.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, { duration, easing });
}
