/*
 * Checks eviction by count and by measured size, where reading or replacing an entry renews it.
 */
import { expect, it } from 'vitest';
import { createLruCache } from './lruCache.ts';

it('drops what was unused for longest', () => {
  const cache = createLruCache<string, number>({ maxEntries: 2 });
  cache.set('a', 1);
  cache.set('b', 2);
  // Moves `a` behind `b`, so `c` pushes out `b`.
  cache.get('a');
  cache.set('c', 3);

  expect(['a', 'b', 'c'].map(cache.get)).toEqual([1, undefined, 3]);
  expect(cache.size).toBe(2);
});

it('drops entries until the rest fits, but keeps the newest whatever its size', () => {
  const sizeOf = (text: string) => text.length;
  const cache = createLruCache<string, string>({ maxEntries: 9, maxSize: 5, sizeOf });
  cache.set('a', '12');
  cache.set('b', '12');
  // The old size of `a` comes off first: 2 + 4 = 6 is still over 5, so `b` goes.
  cache.set('a', '1234');
  expect(['a', 'b'].map(cache.get)).toEqual(['1234', undefined]);

  cache.set('c', '1234567');
  expect(['a', 'c'].map(cache.get)).toEqual([undefined, '1234567']);
});
