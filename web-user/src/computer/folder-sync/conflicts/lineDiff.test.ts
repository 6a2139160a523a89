/*
 * Checks the line comparison through compact strings, in which each line is its mark followed by
 * its text. The cases cover what each side sees, how unchanged stretches are cut, and the limits
 * for long texts. The size wording of the dialog is checked here as well.
 */
import { expect, it } from 'vitest';
import { sizeText } from './conflictTexts.ts';
import { conflictDiffPair, lineDiff, type DiffLine } from './lineDiff.ts';

const print = (lines: readonly DiffLine[]) => lines.map(({ kind, text }) => kind + text).join('|');
const numbered = (count: number, mark = '') =>
  Array.from({ length: count }, (_, index) => `${mark}${index + 1}`);

it.each([
  {
    why: 'each side sees the other’s lines as removed, and removed lines first',
    local: ['a', 'b', 'c'],
    cloud: ['a', 'x', 'c'],
    shown: [' a|-x|+b| c', ' a|+x|-b| c'],
  },
  {
    why: 'equal texts have nothing to show',
    local: ['a', 'b'],
    cloud: ['a', 'b'],
    shown: ['', ''],
  },
  {
    why: 'two lines around a change are enough',
    local: numbered(100).with(49, 'here'),
    cloud: numbered(100).with(49, 'there'),
    shown: ['…| 48| 49|-there|+here| 51| 52|…', '…| 48| 49|+there|-here| 51| 52|…'],
  },
  {
    why: 'an empty file has no lines',
    local: [''],
    cloud: ['a', ''],
    shown: ['-a|-', '+a|+'],
  },
])('$why', ({ local, cloud, shown }) => {
  // One comparison serves both sides, so an expected cloud string is the local one with `+` and
  // `-` swapped, in the same order.
  const pair = conflictDiffPair(local.join('\n'), cloud.join('\n'));
  expect([print(pair.local), print(pair.cloud)]).toEqual(shown);
});

it('compares long texts no longer than a page can wait, and shows their beginning', () => {
  // 1,500 × 1,500 is 2,250,000 pairs, above the limit of 2,000,000, so the lines aren't matched:
  // all old ones come out as removed, then all new ones as added.
  const [here, there] = [numbered(1_500, 'here '), numbered(1_500, 'there ')];
  const lines = lineDiff(there.join('\n'), here.join('\n'));
  expect(lines.map(({ text }) => text)).toEqual([...there, ...here]);

  const { local } = conflictDiffPair(here.join('\n'), there.join('\n'));
  // 80 lines and the closing gap, out of 3,000.
  expect(local).toHaveLength(81);
  expect(local.at(-1)!.kind).toBe('…');
});

it.each([
  [1_023, '1023 B'],
  [1_536, '1.5 KB'],
  [10_240, '10 KB'],
])('writes %i bytes as %s', (bytes, text) => expect(sizeText(bytes)).toBe(text));
