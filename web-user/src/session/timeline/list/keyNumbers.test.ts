import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { createKeyNumbers } from './keyNumbers.ts';

it('gives a key the same number wherever it stands, and no other key', async () => {
  const key = fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f');
  const lists = fc.array(fc.uniqueArray(key), { maxLength: 8 });
  await fc.assert(
    fc.property(fc.uniqueArray(key), lists, (known, renders) => {
      const numbers = createKeyNumbers(known);
      const seen = new Map<string | undefined, number>(known.map((each, at) => [each, at]));
      for (const keys of renders) {
        numbers.follow(keys);
        const now = keys.map((_key, at) => numbers.at(at));
        expect(now).toEqual(keys.map((each, at) => seen.get(each) ?? now[at]));
        keys.forEach((each, at) => seen.set(each, now[at]!));
        expect(new Set(seen.values()).size).toBe(seen.size);
        expect(numbers.at(keys.length)).toBeUndefined();
      }
    }),
  );
});
