/*
 * Renders the commits card or the history page inside a fake app whose service answers come from
 * each test. The tests go through what the user sees, and through the recorded request bodies
 * where the paging matters. They cover loading further pages with a failure in between, a commit
 * opened by the address, and a project that isn't in the cloud.
 */
import type { ListCommitsResponse } from '@qd/contracts/commit.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { CommitsCard } from './CommitsCard.tsx';
import { CommitsPage } from './CommitsPage.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * The commits share one time, so the history puts them under a single day in the order given.
 */
const commits = (...shas: string[]) =>
  shas.map((sha) => ({ sha, title: `Commit ${sha}`, authored_at: '2026-01-01T12:00:00Z' }));

type Answers = NonNullable<Parameters<typeof startFakeSessionApp>[0]>['answers'];

async function show(page: 'card' | 'history', answers: Answers, address = '/') {
  const { app, bodiesOf } = startFakeSessionApp({ answers });
  render(
    <MemoryRouter initialEntries={[address]}>
      <AppServicesProvider value={app}>
        {page === 'card' ? (
          <CommitsCard projectId="p1" localOnly={false} branch="main" />
        ) : (
          <CommitsPage projectId="p1" localOnly={false} />
        )}
      </AppServicesProvider>
    </MemoryRouter>,
  );
  await settle();
  return { bodiesOf };
}

/**
 * An empty async act lets the fake answers resolve and React apply the state they set, before the
 * test looks at the page.
 */
const settle = () => act(async () => {});
const rows = () => screen.queryAllByRole('button', { name: /Commit / });
const loadMore = async () => {
  fireEvent.click(screen.getByRole('button', { name: 'Load more' }));
  await settle();
};

it('loads page after page, keeps what it has when one fails, and ends with the last cursor', async () => {
  // One answer for each request: the first on mounting, the others for three clicks. The commit a2
  // comes twice, and commitsByDay drops the repeat, so two pages of two commits give three rows.
  const pages: (ListCommitsResponse | Error)[] = [
    { commits: commits('a1', 'a2'), page: { next_cursor: '2' } },
    new Error('Offline'),
    { commits: commits('a2', 'a3'), page: { next_cursor: '3' } },
    { commits: [] },
  ];
  const { bodiesOf } = await show('history', {
    'project.ListCommits'() {
      // An error in the list is thrown, which makes that call fail; the next click takes the
      // answer after it.
      const page = pages.shift();
      if (page instanceof Error) throw page;
      return page;
    },
  });
  await loadMore();
  expect(screen.getByRole('alert').textContent).toContain('Offline');
  expect(rows()).toHaveLength(2);

  await loadMore();
  expect(screen.queryByRole('alert')).toBeNull();
  expect(rows()).toHaveLength(3);

  // The last answer has no page and so no cursor, which removes the button.
  await loadMore();
  expect(screen.queryByRole('button', { name: 'Load more' })).toBeNull();
  // The first request carries no cursor at all. Cursor 2 is sent twice because the failed load
  // didn't move on.
  expect(bodiesOf('project.ListCommits').map(({ page }) => page)).toEqual([
    { limit: 30 },
    { limit: 30, cursor: '2' },
    { limit: 30, cursor: '2' },
    { limit: 30, cursor: '3' },
  ]);
});

it('opens the commit that the address names, until the user closes it', async () => {
  await show(
    'history',
    {
      'project.ListCommits': () => ({ commits: commits('abcdef012', 'b2') }),
      'project.GetCommit': () => ({
        files: [
          { path: 'src/tea.ts', status: 'modified', additions: 2, deletions: 1 },
          { path: 'src/old.ts', status: 'deleted', deletions: 9 },
        ],
      }),
    },
    '/?c=abcdef0',
  );
  // A deleted file leads nowhere.
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual([
    '/projects/p1/tree?path=src%2Ftea.ts',
  ]);
  expect(screen.getByTitle('src/old.ts')).toBeTruthy();

  // The first row is open because its sha, abcdef012, begins with the abcdef0 in the address. The
  // click must win over the address, which still names the commit.
  fireEvent.click(rows()[0]!);
  expect(screen.queryByRole('link')).toBeNull();
});

it.each(['card', 'history'] as const)(
  'says in the %s that a project isn’t in the cloud, and doesn’t call it a failure',
  async (page) => {
    await show(page, {
      'project.ListCommits'() {
        const details = { reason: 'project_not_on_cloud' };
        throw new ApiError('CONFLICT', 'Local', 409, { code: 'CONFLICT', message: '', details });
      },
    });
    expect(screen.getByTestId('not-on-cloud')).toBeTruthy();
    expect(screen.queryByRole('alert')).toBeNull();
    // In the history this covers the retry button, which CommitHistory leaves out for this error.
    expect(screen.queryByRole('button')).toBeNull();
  },
);
