import { useEffect, useState } from 'react';
import { cssTimeVar } from '#kit/ui/index.ts';

/**
 * Whether rows are on their way up, because the steps of a run above them have just been folded away.
 * Without it the answer would jump. A list that has scrolled moves its view instead.
 */
export function useSliding(scrollElement: HTMLElement, keys: readonly string[]): boolean {
  const [hasFolded] = useState(createFoldWatch);
  const [isSliding, setIsSliding] = useState(false);
  if (hasFolded(keys)) {
    const isAtTop = scrollElement.scrollTop === 0;
    if (isAtTop !== isSliding) setIsSliding(isAtTop);
  }

  useEffect(() => {
    if (!isSliding) return undefined;
    const timer = setTimeout(() => setIsSliding(false), cssTimeVar('--tv-duration-moderate', 250));
    return () => clearTimeout(timer);
  }, [isSliding]);
  return isSliding;
}

/**
 * Remembers the keys of the last render by itself: as a state of the list, each new row would draw it
 * twice.
 */
function createFoldWatch(): (keys: readonly string[]) => boolean {
  let before: readonly string[] = [];
  return (keys) => {
    const hasFolded = keys.length < before.length && keys.at(-1) === before.at(-1);
    before = keys;
    return hasFolded;
  };
}
