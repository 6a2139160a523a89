/*
 * Renders the changes tab in a drawer with a faked service and checks what a user sees of it. The
 * answers are functions by the name of the call, so a test can answer by range or begin to fail
 * midway. The helpers build files that share one patch and find a row by its path.
 */
import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import type { Session } from '@qd/contracts/session.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, screen, within } from '@testing-library/react';
import { expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { renderDrawerTab } from '#testing/drawerTab.tsx';
import { ChangesView } from './ChangesView.tsx';

initI18n({ initial: 'en' });

/**
 * One line goes and two come, which is the `+2 −1` that the tests expect.
 */
const PATCH = '@@ -1 +1,2 @@\n-old\n+new\n+more\n';
const changed = (path: string, fields: Partial<SessionDiffFile> = {}): SessionDiffFile => ({
  path,
  status: 'modified',
  patch: PATCH,
  ...fields,
});

/**
 * The path becomes a pattern and may match anywhere in the button's name. The search fails when
 * several rows match, so a path must not be part of another in the same list.
 */
const rowOf = (path: string) => screen.findByRole('button', { name: new RegExp(path) });

it('lists what changed by path, and opens a file to its patch', async () => {
  renderDrawerTab('changes', ChangesView, {
    'project.SessionDiff': () => ({
      files: [changed('src/b.ts'), changed('a.png', { status: 'added', patch: '' })],
    }),
  });
  await rowOf('src/b.ts');
  const list = screen.getByRole('list', { name: 'Changes in this session' });
  const rows = within(list).getAllByRole('button');
  // The text includes what is hidden from view or from screen readers: name, folder, path, then
  // the count or a word. The image has no folder and no lines, hence `a.png`, nothing, `a.png`,
  // `Added`. It comes first by path, though the service named it last.
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    'a.pnga.pngAdded',
    'b.tssrcsrc/b.ts+2 −1',
  ]);
  expect(screen.getByText('2 files').nextSibling?.textContent).toBe('+2 −1');

  for (const row of rows) fireEvent.click(row);
  expect(screen.getByRole('region', { name: 'Diff of src/b.ts' }).textContent).toContain('+more');
  expect(screen.getByText(/^\(No text diff/)).toBeTruthy();
  fireEvent.click(rows[1]!);
  expect(screen.queryByRole('region', { name: 'Diff of src/b.ts' })).toBeNull();
});

it('shows the file that another view asks for, each time, however long the list', async () => {
  // The numbers run from 10000 to 14999, all of five digits, so the order by path is that of the
  // index. File 14000 has index 4000, some 128,000 pixels down with closed rows of 32.
  const files = Array.from({ length: 5000 }, (_, index) => changed(`src/${10_000 + index}.ts`));
  const { open } = renderDrawerTab('changes', ChangesView, {
    // The last turn has changed none of them.
    'project.SessionDiff': ({ range }) => (range === 'all' ? { files } : {}),
  });
  await rowOf('src/10000.ts');
  // With this scope the file isn't in the list when it is asked for, so the request has to bring
  // back the whole session first.
  fireEvent.click(screen.getByRole('radio', { name: 'Last turn' }));
  await screen.findByText('No changes in the last turn');

  const patchName = 'Diff of src/14000.ts';
  // The second round asks for the same path, which works only if the first request was taken out
  // of the tab.
  for (const _time of ['first', 'second']) {
    act(() => open({ path: 'src/14000.ts' }));
    const patch = await screen.findByRole('region', { name: patchName });
    // Needs a page with real layout, and is polled because scrolling takes a while to settle.
    await expect.poll(() => patch.getBoundingClientRect().top).toBeLessThan(innerHeight / 2);
    expect(patch.getBoundingClientRect().top).toBeGreaterThan(0);
    expect(screen.getAllByRole('listitem').length).toBeLessThan(100);

    // Closes the patch and goes back to the top, so that the next round must open and scroll
    // again.
    fireEvent.click(await rowOf('src/14000.ts'));
    screen.getByRole('list').parentElement!.scrollTop = 0;
    await rowOf('src/10000.ts');
  }
});

it('keeps the list when it can’t be loaded again, and tries once more when asked', async () => {
  let isDown = false;
  const { tell } = renderDrawerTab('changes', ChangesView, {
    'project.SessionDiff': () => {
      if (isDown) throw new ApiError('INTERNAL', 'Out of order', 500);
      return { files: [changed('a.ts')] };
    },
  });
  await rowOf('a.ts');
  isDown = true;
  tell({ refreshKey: 1 });
  const alert = await screen.findByRole('alert');
  expect(alert.textContent).toMatch(/^Couldn’t load changes: /);
  // The row is still there beside the alert: a failed load doesn't take away the files loaded
  // before.
  await rowOf('a.ts');

  isDown = false;
  fireEvent.click(within(alert).getByRole('button', { name: 'Retry' }));
  await expect.poll(() => screen.queryByRole('alert')).toBeNull();
});

// Without `git_ahead` nothing is said of a push, so the link's text follows the branch directly,
// as in `Branch mainPR #7`.
it.each<[string, Partial<Session>, string | undefined]>([
  ['a pushed branch', { git_branch: 'main', git_ahead: 0 }, 'Branch main · pushed'],
  ['commits to push', { git_branch: 'main', git_ahead: 3 }, 'Branch main · not pushed yet'],
  [
    'a pull request',
    { git_branch: 'main', pull_request: { number: 7, url: 'https://example.com/7' } },
    'Branch mainPR #7',
  ],
  [
    'an unsafe address',
    { git_branch: 'main', pull_request: { number: 7, url: 'javascript:alert(1)' } },
    'Branch main',
  ],
  ['no branch and no remote', {}, 'Local environment · no remote'],
])('tells where the work is, with %s', async (_name, fields, text) => {
  const sess = fakeSession({ session_id: 's1', project_id: 'p1', ...fields });
  const answers = {
    'project.SessionDiff': () => ({ files: [changed('a.ts')] }),
    'project.GetProject': () => ({ project_id: 'p1', run_location: 'local' }),
  };
  renderDrawerTab('changes', ChangesView, answers, { sess });
  await rowOf('a.ts');
  // Polled because the case without a branch waits for a second answer, that of the project.
  await expect.poll(() => document.querySelector('.chg > footer')?.textContent).toBe(text);
});
