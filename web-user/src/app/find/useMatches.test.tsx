/*
 * Renders the hook with the last ten of 40 rows, then with all of them, and records what every
 * render returned.
 */
import { renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { useMatches } from './useMatches.ts';

/** Rows that take so long to read that the search pauses between them. */
function slowTarget(keys: readonly string[]) {
  const textAt = () => {
    const end = performance.now() + 5;
    // Blocks the thread for 5 ms, so reading 40 rows takes at least 200 ms.
    while (performance.now() < end);
    return 'word';
  };
  return { keys, textAt, reveal: () => {}, container: document.body };
}

it('keeps the matches on which the user may be until the search has passed older rows', async () => {
  const keys = Array.from({ length: 40 }, (_, index) => `row ${index}`);
  const seen: string[][] = [];
  const { result, rerender } = renderHook(
    ({ target }) => {
      const found = useMatches(target, 'word');
      seen.push(found.matches.map(({ rowKey }) => rowKey));
      return found;
    },
    { initialProps: { target: slowTarget(keys.slice(30)) } },
  );
  await vi.waitUntil(() => result.current.isComplete);

  // Drops the renders of the first search, which began without matches.
  seen.length = 0;
  rerender({ target: slowTarget(keys) });
  await vi.waitUntil(() => result.current.matches.length === 40);
  // A render without row 30 would mean that partial results had replaced the ones on show.
  expect(seen.filter((rowKeys) => !rowKeys.includes('row 30'))).toEqual([]);
});
