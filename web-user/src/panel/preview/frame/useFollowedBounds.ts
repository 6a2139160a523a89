import type { Rect } from '@qd/core/ipc/records.ts';
import { useCallback, useEffect, useRef, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';

/** When layouts have come to rest that nothing tells about, in milliseconds. */
const LATE_LOOKS_MS = [60, 180, 400, 1000];

/** Tells each new place of the element while `enabled`. Returns a function that reads it. */
export function useFollowedBounds(
  ref: RefObject<HTMLElement | null>,
  enabled: boolean,
  onChange: (bounds: Rect) => void,
): () => Rect {
  const latest = useLatest(onChange);
  const last = useRef('');
  const read = useCallback((): Rect => {
    const { x, y, width, height } = ref.current?.getBoundingClientRect() ?? new DOMRect();
    const bounds = { x, y, width, height };
    last.current = JSON.stringify(bounds);
    return bounds;
  }, [ref]);

  useEffect(() => {
    if (!enabled || !ref.current) return undefined;
    function look(): void {
      const before = last.current;
      const bounds = read();
      if (last.current !== before) latest.current(bounds);
    }
    const size = new ResizeObserver(look);
    size.observe(ref.current);
    const listening = new AbortController();
    window.addEventListener('resize', look, { signal: listening.signal });
    for (const type of ['transitionend', 'animationend']) {
      document.addEventListener(type, look, { signal: listening.signal });
    }
    const timers = LATE_LOOKS_MS.map((delayMs) => setTimeout(look, delayMs));
    return () => {
      size.disconnect();
      listening.abort();
      timers.forEach(clearTimeout);
    };
  }, [ref, enabled, read, latest]);
  return read;
}
