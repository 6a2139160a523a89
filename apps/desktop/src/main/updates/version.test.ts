/*
 * Checks the order of versions pair by pair, and that malformed ones have none.
 */
import { expect, it } from 'vitest';
import { compareVersions } from './version.ts';

it.each([
  ['1.2.3', 'v1.2.3', 0],
  ['1.10.0', '1.9.9', 1],
  ['1.2.3-beta.2', '1.2.3-beta.10', -1],
  ['1.2.3-beta', '1.2.3-beta.1', -1],
  ['1.2.3-alpha', '1.2.3-1', 1],
  ['1.2.3-rc.1', '1.2.3', -1],
  ['1.2.3+build.5', ' 1.2.3 ', 0],
  ['01.2.3', '1.2.3', undefined],
  ['1.2.3', '1.2', undefined],
  ['1.2.3', '1.2.3-', undefined],
])('%s beside %s: %s', (a, b, order) => {
  const difference = compareVersions(a, b);
  // Only the sign is promised, not the size; `&&` lets `undefined` through as it is.
  expect(difference && Math.sign(difference)).toBe(order);
});
