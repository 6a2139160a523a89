/*
 * Pins down that a final line break adds no line, unlike inner ones.
 */
import { expect, it } from 'vitest';
import { countLines } from './countLines.ts';

it.each([
  ['', 0],
  ['\n', 1],
  ['a', 1],
  ['a\n', 1],
  ['a\n\nb', 3],
])('counts the lines of %j: %i', (text, count) => {
  expect(countLines(text)).toBe(count);
});
