import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { createHider, hideValues } from './hideValues.ts';

it.each([
  { text: 'key=abc, abc', values: ['abc'], shown: 'key=***, ***' },
  { text: 'abcdef abcx', values: ['abc', 'abcdef'], shown: '*** ***x' },
  { text: 'a.c abc', values: ['a.c', ''], shown: '*** abc' },
  { text: 'abc', values: [], shown: 'abc' },
])('shows "$text" without $values as "$shown"', ({ text, values, shown }) => {
  expect(hideValues(text, values)).toBe(shown);
});

it('shows the same wherever the text is cut', async () => {
  const letters = fc.string({ unit: fc.constantFrom('a', 'b'), maxLength: 12 });
  const pieces = fc.array(letters, { maxLength: 6 });
  const values = fc.array(fc.string({ unit: fc.constantFrom('a', 'b'), maxLength: 4 }));
  await fc.assert(
    fc.property(pieces, values, (texts, hidden) => {
      const hider = createHider(hidden);
      const shown = texts.map((text) => hider.push(text)).join('') + hider.flush();
      expect(shown).toBe(hideValues(texts.join(''), hidden));
    }),
  );
});
