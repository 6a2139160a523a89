/*
 * Checks that colours repeat after six and names then get a number: order 7 has index 6, so it is
 * coral again, in round 2. Order 0 counts as 1.
 */
import { expect, it } from 'vitest';
import { subagentPalette } from './subagentPalette.ts';

it.each([
  { order: 1, pal: 'coral', zh: '珊瑚', en: 'Coral' },
  { order: 6, pal: 'sky', zh: '晴空', en: 'Sky' },
  { order: 7, pal: 'coral', zh: '珊瑚 2', en: 'Coral 2' },
  { order: 13, pal: 'coral', zh: '珊瑚 3', en: 'Coral 3' },
  { order: 0, pal: 'coral', zh: '珊瑚', en: 'Coral' },
])('calls subagent $order "$en"', ({ order, pal, zh, en }) => {
  expect(subagentPalette(order, 'zh')).toEqual({ pal, name: zh });
  expect(subagentPalette(order, 'en')).toEqual({ pal, name: en });
});
