import { useCallback, useSyncExternalStore } from 'react';
import { NARROW_QUERY } from './narrowQuery.ts';

// Whoever lays something out asks here, so that all of the page changes at the same width.

/** Whether a media query matches, now and after each change. `fallback` serves without a window. */
function useMediaQuery(query: string, fallback = false): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      if (typeof matchMedia === 'undefined') return () => undefined;
      const list = matchMedia(query);
      list.addEventListener('change', onChange);
      return () => list.removeEventListener('change', onChange);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => matchesMedia(query, fallback));
}

function matchesMedia(query: string, fallback: boolean): boolean {
  return typeof matchMedia === 'undefined' ? fallback : matchMedia(query).matches;
}

/** Whether the page has more room than on a phone. */
export function useWideLayout(): boolean {
  return !useMediaQuery(NARROW_QUERY, true);
}

/** The same at this moment, for what happens on a press. */
export function isWideLayout(): boolean {
  return !matchesMedia(NARROW_QUERY, true);
}

const COARSE_QUERY = '(pointer: coarse)';

/** Whether the user points with a finger, which needs more room. */
export function useCoarsePointer(): boolean {
  return useMediaQuery(COARSE_QUERY);
}

/** Whether a keyboard opens over the page for a field that gets the focus. A narrow window has one of its own. */
export function hasScreenKeyboard(): boolean {
  return !isWideLayout() && matchesMedia(COARSE_QUERY, false);
}

/** Whether the system asks for reduced motion. */
export function useReducedMotion(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}
