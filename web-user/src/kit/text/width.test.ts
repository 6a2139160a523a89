/*
 * Checks both cuts against widths in columns, where the ellipsis takes one and a Chinese character
 * or emoji two.
 */
import { describe, expect, it } from 'vitest';
import { middleEllipsis, truncateEnd } from './width.ts';

describe('middleEllipsis', () => {
  // Of 28 columns, 27 remain beside the ellipsis: 15 for the head and 12 for the tail. Seven
  // Chinese characters fill only 14 of the 15, as none is split.
  it.each([
    ['abcdefghijklmnopqrstuvwxyz1234', 28, 'abcdefghijklmno…stuvwxyz1234'],
    ['一二三四五六七八九十一二三四', 28, '一二三四五六七八九十一二三四'],
    ['一二三四五六七八九十一二三四五', 28, '一二三四五六七…十一二三四五'],
    ['😀😀😀😀', 6, '😀…😀'],
  ])('fits %s into %i columns', (text, max, expected) => {
    expect(middleEllipsis(text, max)).toBe(expected);
  });
});

describe('truncateEnd', () => {
  it.each([
    ['a short title', 13, 'a short title', 'it fits'],
    ['How we moved to the new parser', 20, 'How we moved to the…', 'a word is near'],
    ['Antidisestablishmentarianism', 12, 'Antidisesta…', 'no blank is near'],
    ['One, two, three', 6, 'One…', 'marks before the cut go'],
    ['我们怎样换了解析器', 9, '我们怎样…', 'Chinese counts twice'],
  ])('cuts "%s" at %i columns to "%s": %s', (text, max, expected) => {
    expect(truncateEnd(text, max)).toBe(expected);
  });
});
