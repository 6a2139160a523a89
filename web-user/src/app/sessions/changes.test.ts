import { expect, it } from 'vitest';
import { diffLineCounts, diffLines } from './changes.ts';

const kinds = (lines: string[]) => diffLines(lines.join('\n')).map(({ kind }) => kind);

it('tells changed lines from file headers that look like them', () => {
  const file = ['diff --git a/x b/x', '--- a/x', '+++ b/x', '@@ -1,2 +1,2 @@'];
  const hunk = ['--- old', '+++ new', ' same', '\\ No newline at end of file'];

  expect(kinds([...file, ...hunk, ...file, ''])).toEqual(
    [
      ['meta', 'meta', 'meta', 'hunk'],
      ['del', 'add', 'ctx', 'meta'],
      ['meta', 'meta', 'meta', 'hunk'],
    ].flat(),
  );
  expect(kinds(['--- a/x', '+++ b/x', '-old', '+new', ''])).toEqual(['meta', 'meta', 'del', 'add']);
});

it('counts changed lines', () => {
  expect(diffLineCounts('@@ -1 +1,2 @@\n-a\n+b\n+\n')).toEqual({ added: 2, removed: 1 });
  expect(diffLineCounts(undefined)).toEqual({ added: 0, removed: 0 });
});
