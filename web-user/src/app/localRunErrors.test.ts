import { expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { localRunErrorText } from './localRunErrors.ts';

it.each([
  [
    Object.assign(new Error('x'), { code: 'CANCELLED' }),
    'Cancelled — nothing ran on this computer',
  ],
  [new Error('HARNESS_OLD: 1.2'), 'The harness on this computer needs an update'],
  ['HARNESS_OLD', 'The harness on this computer needs an update'],
  [new Error('HARNESS_OLD is what it said'), null],
  [Object.assign(new Error('CANCELLED'), { code: 'constructor' }), null],
  [undefined, null],
])('%s: %s', (error, text) => {
  setLanguage('en');
  expect(localRunErrorText(error)).toBe(text);
});
