import { useEffect, useState } from 'react';
import { cssTimeVar } from '#kit/ui/index.ts';

/**
 * Whether rows are on their way up, because the steps of a run above them have just been folded away.
 * Without it the answer would jump. A list that has scrolled moves its view instead.
 */
export function useSliding(scrollElement: HTMLElement, keys: readonly string[]): boolean {
  const [shown, setShown] = useState({ keys, isSliding: false });
  if (keys !== shown.keys) {
    const isFolding = keys.length < shown.keys.length && keys.at(-1) === shown.keys.at(-1);
    setShown({
      keys,
      isSliding: isFolding ? scrollElement.scrollTop === 0 : shown.isSliding,
    });
  }

  const { isSliding } = shown;
  useEffect(() => {
    if (!isSliding) return undefined;
    const timer = setTimeout(
      () => setShown((current) => ({ ...current, isSliding: false })),
      cssTimeVar('--tv-duration-moderate', 250),
    );
    return () => clearTimeout(timer);
  }, [isSliding]);
  return isSliding;
}
