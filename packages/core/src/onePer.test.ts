/*
 * Checks that `onePer` makes values lazily and once for each owner.
 */
import { expect, it } from 'vitest';
import { onePer } from './onePer.ts';

it('makes one value for each owner, with the first question', () => {
  const made: string[] = [];
  const listOf = onePer(({ name }: { name: string }) => {
    made.push(name);
    return [name];
  });
  const [app, other] = [{ name: 'app' }, { name: 'other' }];
  expect(made).toEqual([]);
  // `toBe` compares identity, so an equal but newly made array would fail.
  expect(listOf(app)).toBe(listOf(app));
  expect(listOf(other)).toEqual(['other']);
  expect(made).toEqual(['app', 'other']);
});
