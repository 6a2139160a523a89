/*
 * Checks how an output is split into groups and marked parts, down to the break inside an overlong
 * line.
 */
import { expect, it } from 'vitest';
import { outputGroups } from './outputGroups.ts';

it('joins the lines of an output, and keeps marked ones apart', () => {
  const lines = ['ok', '', '+a', '+b', '-c', '  ✗ refused', 'Error: x', 'errors: 0'];
  expect(outputGroups(lines.join('\n'))).toEqual([
    {
      lineCount: 8,
      parts: [
        { mark: undefined, text: 'ok\n' },
        { mark: 'add', text: '+a\n+b' },
        { mark: 'del', text: '-c' },
        { mark: 'bad', text: '  ✗ refused\nError: x' },
        { mark: undefined, text: 'errors: 0' },
      ],
    },
  ]);
  expect(outputGroups('')).toEqual([]);
});

it('gives a long output several boxes, and breaks a line that is too long', () => {
  // The first line has 5001 characters and makes three pieces; the rest makes 151 lines, the last
  // one empty. The second piece starts with `-` but stays `add`, since the whole line is marked
  // before it is broken.
  const groups = outputGroups(`+${'好-'.repeat(2500)}\n${'x\n'.repeat(150)}`);
  expect(groups.map(({ lineCount }) => lineCount)).toEqual([100, 54]);
  expect(groups[0]?.parts.map(({ mark }) => mark)).toEqual(['add', undefined]);
});
