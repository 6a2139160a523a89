import { useCallback, useSyncExternalStore } from 'react';

/** Whether a media query matches, now and after each change. `fallback` serves without a window. */
export function useMediaQuery(query: string, fallback = false): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      if (typeof matchMedia === 'undefined') return () => undefined;
      const list = matchMedia(query);
      list.addEventListener('change', onChange);
      return () => list.removeEventListener('change', onChange);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () =>
    typeof matchMedia === 'undefined' ? fallback : matchMedia(query).matches,
  );
}

/** Whether the page is wider than a phone. */
export function useWideLayout(): boolean {
  return !useMediaQuery('(max-width: 767px)', true);
}

/** Whether the system asks for reduced motion. */
export function useReducedMotion(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}
