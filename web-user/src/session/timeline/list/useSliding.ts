import { useLayoutEffect, useState } from 'react';
import { slideFrom } from '#kit/ui/index.ts';

/**
 * Lets the rows slide to their new places when the steps of a run between them have just been folded
 * away: the answer up to the question or, at the end of a long chat, the question down to the answer.
 * Call it after whatever moves the view.
 */
export function useSliding(scrollElement: HTMLElement, keys: readonly string[]): void {
  const [places] = useState(() => createPlaces(scrollElement));
  places.follow(keys);
  useLayoutEffect(() => places.slide(), [places, keys]);
}

function createPlaces(scrollElement: HTMLElement) {
  let keysBefore: readonly string[] = [];
  let topsBefore = new Map<Element, number>();
  const topOf = (row: Element) => row.getBoundingClientRect().top;

  return {
    /** Call it while the list is drawn: the rows still stand where they were. */
    follow(keys: readonly string[]): void {
      const hasFolded = keys.length < keysBefore.length && keys.at(-1) === keysBefore.at(-1);
      keysBefore = keys;
      if (!hasFolded) return;
      const rows = scrollElement.querySelectorAll('.tl-item');
      topsBefore = new Map([...rows].map((row) => [row, topOf(row)]));
    },

    slide(): void {
      // Farther than a screen, nobody could follow them.
      const { clientHeight: farthest } = scrollElement;
      for (const [row, top] of topsBefore) {
        const y = row.isConnected ? top - topOf(row) : 0;
        if (Math.abs(y) < farthest) slideFrom(row, { y });
      }
      topsBefore.clear();
    },
  };
}
