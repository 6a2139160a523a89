/*
 * Runs the whole tree page in a browser against a fake service whose answers are made from a plain
 * table of files. `open` renders the page, waits for the first answers and returns the recorded
 * requests and a way to switch the project. The tests then read what is on screen and count the
 * requests, so they also hold the page to how often it asks.
 */
import type { ProjectFileContent, ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { MemoryRouter, useSearchParams } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { ProjectTreePage } from './ProjectTreePage.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  // The tree stands beside what is looked at.
  await page.viewport(1000, 700);
});

/**
 * Keyed by full path. Folders aren't listed; they follow from the paths of the files. `text`
 * stands for the contents, and the other fields override the answer made from it.
 */
type Files = Record<string, Partial<ProjectFileContent> & { text?: string }>;

/** What a folder holds, by the paths of all files. */
function entriesOf(files: Files, folder: string): ProjectFileEntry[] {
  // Empty for the top folder, so that all paths match; otherwise the slash keeps `src` from
  // matching `src2/a`.
  const prefix = folder && `${folder}/`;
  const below = Object.keys(files).filter((path) => path.startsWith(prefix));
  // The first name after the prefix is the direct child, and the set merges children shared by
  // several files: `src/app/main.go` and `src/go.mod` both give `src` at the top, and `app` and
  // `go.mod` within `src`.
  const names = new Set(below.map((path) => path.slice(prefix.length).split('/')[0]!));
  return [...names].map((name) => {
    const path = prefix + name;
    // Only files are keys of the table, so a child that isn't one must be a folder.
    return { path, name, type: path in files ? 'file' : 'dir' };
  });
}

async function open(files: Files, path = '') {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'project.ListFiles': ({ project_id, path: folder = '' }) => ({
        entries: project_id === 'p1' ? entriesOf(files, String(folder)) : [],
      }),
      'project.ReadFile'({ path: file }) {
        // The fallback lets the destructuring pass for an unknown path, which the next line then
        // answers with an error.
        const { text = '', ...content } = files[String(file)] ?? {};
        if (!files[String(file)]) throw new ApiError('NOT_FOUND', 'No such file', 404);
        // btoa takes only characters that fit in one byte, so the text's length is also its size
        // in bytes.
        return { content_base64: btoa(text), size: text.length, ...content };
      },
      'project.ListCommits': ({ path: touched = 'all' }) => ({
        commits: [
          { sha: `${String(touched)}-1`, title: `Change ${String(touched)}`, authored_at: '' },
        ],
      }),
    },
  });
  function Page({ projectId }: { projectId: string }) {
    // The path comes from the router's address, so it stays the same when only the project
    // changes.
    const [search] = useSearchParams();
    return (
      <ProjectTreePage
        projectId={projectId}
        path={search.get('path') ?? ''}
        localOnly={false}
        showTree
        github="leaf kettle/shop"
        branch="new/teas"
      />
    );
  }
  const drawn = (projectId: string) => (
    <MemoryRouter initialEntries={[`/?path=${encodeURIComponent(path)}`]}>
      <PlatformProvider platform={fakePlatform()}>
        <AppServicesProvider value={app}>
          <Page projectId={projectId} />
        </AppServicesProvider>
      </PlatformProvider>
    </MemoryRouter>
  );
  const { rerender } = render(drawn('p1'));
  await settle();
  return { bodiesOf, show: (projectId: string) => act(async () => rerender(drawn(projectId))) };
}

/**
 * Waits a moment within `act`, so that the fake answers arrive and the state they set is drawn
 * before anything is checked.
 */
const settle = () => act(async () => new Promise((resolve) => setTimeout(resolve, 20)));
const treeRows = () => screen.queryAllByRole('treeitem').map(({ textContent }) => textContent);

it('opens the way to a file in the tree, and lists each folder once', async () => {
  const files = { 'src/app/main.go': { text: 'package main\n' }, 'src/go.mod': {}, 'docs/a': {} };
  const { bodiesOf } = await open(files, 'src/app/main.go');
  expect(treeRows()).toEqual(['src', 'app', 'main.go', 'go.mod', 'docs']);
  expect(screen.getByRole('treeitem', { selected: true }).textContent).toBe('main.go');
  expect(screen.getByRole('region', { name: 'main.go' }).textContent).toContain('1 line · 13 B');
  expect(screen.getByRole('group', { name: 'Latest commit' }).title).toBe('src/app/main.go-1');
  expect(screen.getByRole('link', { name: 'Open on GitHub' }).getAttribute('href')).toBe(
    'https://github.com/leaf%20kettle/shop/blob/new%2Fteas/src/app/main.go',
  );

  // Closed by the user, it stays closed while the path lies in it.
  fireEvent.click(screen.getByRole('treeitem', { name: 'src' }));
  await settle();
  expect(treeRows()).toEqual(['src', 'docs']);
  const listed = bodiesOf('project.ListFiles').map(({ path = '' }) => path);
  // One request is the tree's, the other comes from the page finding out what stands at the path
  // before the tree has loaded. Closing `src` adds none.
  expect(listed.filter((path) => path === 'src/app')).toHaveLength(2);
});

it('shows a folder with the last commits of its first fifty entries, and its README', async () => {
  const names = Array.from({ length: 60 }, (_, index) => `tea-${index}`);
  const files: Files = Object.fromEntries(names.map((name) => [name, {}]));
  // The folder `readme.md` comes before the file `README.MD`, so the README is found only if
  // folders are passed over.
  const { bodiesOf } = await open({
    ...files,
    'readme.md/notes': {},
    'README.MD': { text: 'Welcome' },
  });
  const list = within(screen.getByRole('list', { name: 'Files' }));
  expect(list.getByRole('link', { name: /tea-49 / }).textContent).toContain('Change tea-49');
  expect(list.getByRole('link', { name: 'tea-50' })).toBeTruthy();
  expect(await screen.findByText('Welcome')).toBeTruthy();
  // The request for the folder's own latest commit has no path and is left out. Of 62 entries,
  // `tea-0` to `tea-49` are looked up.
  const lookedUp = bodiesOf('project.ListCommits').filter(({ path }) => path);
  expect(lookedUp).toHaveLength(50);
});

it('says of a file that isn’t there that it may be a secret one', async () => {
  // The listing lacks the path, so the page takes it for a file, and reading it fails with
  // NOT_FOUND.
  await open({ a: {} }, '.env');
  expect(screen.getByRole('alert').textContent).toContain('File not found');
});

it('shows nothing of one project under another', async () => {
  const { show } = await open({ a: {} });
  expect(treeRows()).toEqual(['a']);
  // The same router and path stay mounted, so only the change of project can empty the tree.
  await show('p2');
  await settle();
  expect(treeRows()).toEqual([]);
  expect(screen.getByText('This folder is empty')).toBeTruthy();
});
