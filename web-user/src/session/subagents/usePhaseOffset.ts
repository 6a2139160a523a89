import { useState } from 'react';

/**
 * The delay that lets an animation of this length go in step with all others of the same length,
 * whenever they came into the page.
 */
export function usePhaseOffset(periodMs: number): string {
  const [offset] = useState(() => `-${Math.round(performance.now() % periodMs)}ms`);
  return offset;
}
