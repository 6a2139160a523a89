/*
 * Checks the search over a project's files against a fake listing built from plain paths. Each
 * test makes a folder tree on that listing, lets readAhead fill it, and then looks at which
 * folders were asked for or which files match.
 */
import type { ListFilesResponse } from '@qd/contracts/projectFiles.ts';
import { expect, it, vi } from 'vitest';
import { matchingFiles, readAhead } from './findFiles.ts';
import { createFolderTree } from './folderTree.ts';

/** Answers folders out of the paths of all files. */
function listOf(paths: readonly string[]) {
  return vi.fn(async (folder: string): Promise<ListFilesResponse> => {
    // The project's own folder is '' and gets no slash, so each path starts with it; 'src' becomes
    // 'src/', which keeps 'src2/x' out.
    const start = folder && `${folder}/`;
    const inside = paths.filter((path) => path.startsWith(start));
    const names = new Set(inside.map((path) => path.slice(start.length).split('/')[0]!));
    const entries = [...names].map((name) => {
      const path = start + name;
      return { path, name, type: paths.includes(path) ? ('file' as const) : ('dir' as const) };
    });
    return { entries };
  });
}

it('finds files in folders that nobody has opened, the project’s own before all others', async () => {
  const packages = Array.from({ length: 500 }, (_, index) => `node_modules/p${index}/Order.js`);
  const list = listOf([...packages, 'src/a/b/c/order.ts', 'docs/orders.md', 'docs/teas.md']);
  const tree = createFolderTree(list);
  // The project's own folders take 6 loads and node_modules a seventh. Batches of six packages
  // then bring the count to 55, and the next would make 61, past the limit of 60.
  expect(await readAhead(tree, new AbortController().signal)).toBe(false);
  expect(list.mock.calls.length).toBeLessThanOrEqual(60);
  const found = matchingFiles(tree.getState(), 'ORDER').map(({ path }) => path);
  expect(found).toContain('docs/orders.md');
  expect(found).toContain('src/a/b/c/order.ts');
  expect(found).not.toContain('docs/teas.md');
});

it('stops reading when the search ends', async () => {
  const list = listOf(['a/b/c/d.ts']);
  const search = new AbortController();
  expect(await readAhead(createFolderTree(list), new AbortController().signal)).toBe(true);
  // The full reading above went through the same mock, so its calls have to go before the next are
  // counted.
  list.mockClear();
  const reading = readAhead(createFolderTree(list), search.signal);
  search.abort();
  await reading;
  // The first batch is asked for before readAhead first waits, so the root is still read; the
  // abort is seen before 'a' is.
  expect(list.mock.calls).toEqual([['']]);
});
