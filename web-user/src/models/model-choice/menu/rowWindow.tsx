import { useEffect, useRef, useState, type ReactNode } from 'react';
import type { TabEntry } from './tabEntries.ts';

// With hundreds of models the menu opens as fast as with ten: it draws the first rows, and more of
// them whenever the user gets near the end.

const FIRST_ROWS = 20;
const MORE_ROWS = 40;

/** How many rows to draw, of `total`; `least` are always there. `end` stands below the last one. */
export function useRowCount(total: number, least = 0): { count: number; end: ReactNode } {
  const [added, setAdded] = useState(0);
  const count = Math.max(FIRST_ROWS, least) + added;
  const end = total > count && (
    <RowsEnd key={count} onNear={() => setAdded((before) => before + MORE_ROWS)} />
  );
  return { count, end };
}

function RowsEnd({ onNear }: { onNear: () => void }) {
  const mark = useRef<HTMLDivElement>(null);
  const tell = useRef(onNear);
  useEffect(() => {
    const element = mark.current;
    if (!element) return undefined;
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) tell.current();
      },
      { root: element.closest('.model-panel'), rootMargin: '300px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return <div ref={mark} className="model-end" />;
}

/** The entries up to a row. Those that are drawn whole stay the same objects. */
export function firstRows(entries: readonly TabEntry[], count: number): TabEntry[] {
  const shown: TabEntry[] = [];
  let left = count;
  for (const entry of entries) {
    if (left <= 0) break;
    const { models } = entry;
    shown.push(models.length <= left ? entry : { ...entry, models: models.slice(0, left) });
    left -= models.length;
  }
  return shown;
}

export function countRows(entries: readonly TabEntry[]): number {
  return entries.reduce((sum, { models }) => sum + models.length, 0);
}
