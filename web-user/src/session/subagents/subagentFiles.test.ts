/*
 * Checks both halves of the file helpers: who is named as the author of a path, and how line
 * counts add up.
 */
import { expect, it } from 'vitest';
import { subagentFileTotals, subagentForFile } from './subagentFiles.ts';

/**
 * Both changed `src/b.ts`, so the later one must win. `c.ts` must match neither: `lib/c.ts` ends
 * with it but doesn't start at the root.
 */
const views = [
  { id: 'first', files: [{ path: '/data/shop/src/a.ts' }, { path: 'src/b.ts' }] },
  { id: 'second', files: [{ path: 'src/b.ts' }, { path: 'lib/c.ts' }] },
];

it.each([
  { path: 'src/a.ts', id: 'first', why: 'whose own path is a whole one' },
  { path: 'src/b.ts', id: 'second', why: 'that changed it last' },
  { path: 'c.ts', id: undefined, why: 'never one with another file of that name' },
])('ascribes $path to the subagent $why', ({ path, id }) => {
  expect(subagentForFile(views, path)?.id).toBe(id);
});

it('adds up changed lines as far as they are known', () => {
  const path = 'a.ts';
  expect(subagentFileTotals([{ path, add: 2 }, { path, del: 1 }, { path }])).toEqual({
    add: 2,
    del: 1,
  });
  expect(subagentFileTotals([{ path }])).toBeUndefined();
});
