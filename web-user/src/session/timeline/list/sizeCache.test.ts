import { createRowsStore, removeSessionRows, setSessionRows } from '@qd/core/stores/rows.ts';
import { expect, it } from 'vitest';
import { createSizeCache, withSizes } from './sizeCache.ts';

it('finds heights again at about the same width, and drops them with the session', () => {
  const store = createRowsStore();
  setSessionRows(store, 's1', []);
  const sizes = createSizeCache(store, 's1');
  sizes.write(800, [['a', 40]]);

  expect([803, 804, 812].map(sizes.read)).toEqual([{ a: 40 }, undefined, undefined]);

  removeSessionRows(store, 's1');
  sizes.write(800, [['a', 40]]);
  expect(store.getState().sizeCache).toEqual({});
});

it('keeps the three widths around the current one', () => {
  const held = withSizes({ 600: { a: 1 }, 760: { a: 2 }, 800: { a: 3 } }, 840, [['a', 4]]);
  expect(Object.keys(held)).toEqual(['760', '800', '840']);
  expect(Object.keys(withSizes({ 760: {}, 880: {}, 800: {} }, 820, [['a', 1]]))).toEqual([
    '800',
    '820',
    '880',
  ]);
});

it('starts over with what was measured last when a session has too many rows', () => {
  const rows = (from: number, count: number) =>
    Array.from({ length: count }, (_, n) => [`k${from + n}`, 40] as const);
  const full = withSizes({}, 800, rows(0, 5000));
  const sizes = withSizes(full, 800, rows(5000, 2))[800] ?? {};

  expect(Object.keys(sizes)).toEqual(['k5000', 'k5001']);
  expect(withSizes(full, 800, rows(10, 5))).toBe(full);
});
