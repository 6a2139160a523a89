import { expect, it } from 'vitest';
import { errSummary, stackTop } from './summary.ts';

it.each<[unknown, string]>([
  ['plain\ntext', 'plain'],
  [Object.assign(new TypeError('long story'), { code: 'ENOENT' }), 'TypeError(ENOENT)'],
  [new RangeError('too far\nsecond line'), 'RangeError: too far'],
  [new Error('x'.repeat(300)), `Error: ${'x'.repeat(200)}`],
  [{ code: 7, message: 'm' }, 'object: code=7'],
  [{ message: 'm' }, 'object: m'],
  [{}, 'object'],
  [undefined, 'undefined'],
])('sums up %o', (error, summary) => {
  expect(errSummary(error)).toBe(summary);
});

it('gives the top of the stack in one line', () => {
  const error = new Error('two\nlines');
  error.stack = 'Error: two\nlines\n    at a (a.ts:1)\n    at b (b.ts:2)\n    at c (c.ts:3)';
  expect(stackTop(error, 2)).toBe(' ⏎ at a (a.ts:1) ⏎ at b (b.ts:2)');
  expect(stackTop('no error')).toBe('');
});
