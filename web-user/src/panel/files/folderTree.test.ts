/*
 * Checks when the folder tree asks for a listing and which answer it keeps. The fake listing
 * leaves each promise open and records it in `calls`, so a test settles the readings by hand, in
 * whatever order it needs, and then looks at the state.
 */
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { expect, it } from 'vitest';
import { createFolderTree } from './folderTree.ts';

const file = (path: string): ProjectFileEntry => ({ path, name: path, type: 'file' });

function setUp() {
  const calls: { path: string; answer: (...names: string[]) => void; fail: () => void }[] = [];
  const tree = createFolderTree(
    (path) =>
      new Promise((resolve, reject) => {
        calls.push({
          path,
          answer: (...names) => resolve({ entries: names.map(file) }),
          fail: () => reject(new Error('away')),
        });
      }),
  );
  const namesIn = (path: string) =>
    tree
      .getState()
      .get(path)
      ?.entries?.map(({ name }) => name);
  return { tree, calls, namesIn };
}

it('reads a folder once, and again in its place after a refresh', async () => {
  const { tree, calls, namesIn } = setUp();
  const loads = [tree.load('src'), tree.load('src')];
  // Already there without waiting, since load asks for the listing synchronously.
  calls[0]!.answer('a');
  await Promise.all(loads);
  expect(calls).toHaveLength(1);

  tree.refresh(['src']);
  expect(namesIn('src')).toEqual(['a']);
  calls[1]!.fail();
  // Joins the reading that refresh began and makes no third call.
  await tree.load('src');
  expect(namesIn('src')).toEqual(['a']);
  expect(tree.getState().get('src')?.error).toBeInstanceOf(Error);

  // One that is closed is read when it is next opened.
  tree.refresh([]);
  // Refreshing nothing only forgets the readings; the entries stay until load is called again.
  expect(calls).toHaveLength(2);
  const reading = tree.load('src');
  calls[2]!.answer('b');
  await reading;
  // A success replaces the whole folder, so the earlier error is gone too.
  expect(tree.getState().get('src')).toEqual({ entries: [file('b')] });
});

it('takes the latest answer, whichever comes last', async () => {
  const { tree, calls, namesIn } = setUp();
  const early = tree.load('');
  tree.refresh(['']);
  calls[1]!.answer('new');
  await tree.load('');
  // By now refresh has put its own reading in the place of this one, so the late answer is
  // dropped, though `early` still settles.
  calls[0]!.answer('old');
  await early;
  expect(namesIn('')).toEqual(['new']);
});
