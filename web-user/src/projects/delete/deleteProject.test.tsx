import type { UnpushedChanges, UnpushedRepo } from '@qd/contracts/project.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { useDeleteProject } from './index.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const nothing: UnpushedChanges = { has_changes: false, repos: [] };
const repo = (fields: Partial<UnpushedRepo>): UnpushedRepo => ({
  ...{ repo_dir: '.', uncommitted: [], unpushed_commits: [] },
  ...fields,
});
const files = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ path: `f${index}`, status: 'M' }));
const commits = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ sha: `${index}234567890`, subject: 'Mend' }));
const conflict = (reason: string) =>
  new ApiError('CONFLICT', '', 409, { code: 'CONFLICT', details: { reason } } as never);

/** Asks whether to delete the project “ Harbor ”, from one of its own pages. */
async function ask(check: () => unknown, remove: () => unknown = () => ({})) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'project.GetUnpushedChanges': check,
      'project.DeleteProject': remove,
      'schedule.ListSchedules': () => ({ items: [{}, {}] }),
    },
  });
  const steps: string[] = [];
  const note = (step: string) => async () => void steps.push(step);
  let path = '';
  function Asking() {
    path = useLocation().pathname;
    const { open, element } = useDeleteProject();
    useEffect(() => open({ project_id: 'p1', name: ' Harbor ' }), [open]);
    return element;
  }
  const lists = { p1: [fakeSession()] };
  render(
    <SidebarStage
      app={app}
      path="/projects/p1/settings"
      shell={{
        projects: { reload: note('projects') } as never,
        sessions: createStore({ lists }),
      }}
    >
      <Asking />
    </SidebarStage>,
  );
  // The question loads with its first use.
  const button = await screen.findByRole<HTMLButtonElement>('button', { name: 'Delete project' });
  await act(async () => {});
  return { button, steps, bodiesOf, path: () => path };
}

it('deletes at once what has been pushed, and leaves its page', async () => {
  const { button, steps, bodiesOf, path } = await ask(() => nothing);
  screen.getByText(/Its chat will be archived.* Its 2 scheduled tasks are deleted too/);
  expect(screen.queryByRole('textbox')).toBeNull();
  fireEvent.click(button);
  await vi.waitFor(() => expect(path()).toBe('/projects'));
  expect(screen.queryByRole('dialog')).toBeNull();
  expect([bodiesOf('project.DeleteProject'), steps]).toEqual([
    [{ project_id: 'p1' }],
    ['projects'],
  ]);
});

it.each([
  {
    why: 'work is lost',
    check: () => ({ has_changes: true, repos: [] }),
    says: /aren’t pushed yet/,
  },
  {
    why: 'nobody can tell',
    check: () => Promise.reject(new ApiError('ENV_NOT_READY', '', 409)),
    says: /the cloud server isn’t running. You can still type/,
  },
])('wants the name typed when $why, without its outer blanks', async ({ check, says }) => {
  const { button } = await ask(check);
  screen.getByText(says);
  const field = screen.getByRole('textbox', { name: 'Type the project name to confirm' });
  expect(document.activeElement).toBe(field);
  fireEvent.change(field, { target: { value: 'harbor' } });
  expect(button.disabled).toBe(true);
  fireEvent.change(field, { target: { value: 'Harbor ' } });
  expect(button.disabled).toBe(false);
});

it('asks for nothing where the cloud has no copy', async () => {
  const { button } = await ask(() => Promise.reject(conflict('project_not_on_cloud')));
  screen.getByText(/Your local project folder isn’t affected/);
  expect(button.disabled).toBe(false);
});

it('names the first of what would be lost in each repository', async () => {
  await ask(() => ({
    has_changes: true,
    repos: [
      repo({ repo_dir: 'shop', uncommitted: files(12), unpushed_commits: commits(7) }),
      repo({ uncommitted: files(1) }),
      repo({ repo_dir: 'clean' }),
    ],
  }));
  const sections = [...document.querySelectorAll('.dp-repo')];
  const linesOf = (section: Element) =>
    [...section.querySelectorAll(':scope > :not(ul), li')].map((line) => line.textContent);
  expect(sections.map(linesOf)).toEqual([
    [
      ...['shop', '12 uncommitted files'],
      ...files(8).map(({ path }) => `${path}M`),
      ...['4 more', '7 commits not pushed'],
      ...commits(5).map(({ sha }) => `Mend${sha.slice(0, 7)}`),
      '2 more',
    ],
    ['f0M'],
  ]);
});

it('stays while it works, and with the reason when that fails', async () => {
  let fail = (_error: Error) => {};
  const { button } = await ask(
    () => nothing,
    () => new Promise((_resolve, reject) => (fail = reject)),
  );
  fireEvent.click(button);
  await userEvent.keyboard('{Escape}');
  screen.getByRole('dialog');
  await act(async () => fail(new Error('Down')));
  screen.getByText(/^Something went wrong: Down/);
  expect(button.disabled).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('dialog')).toBeNull();
});
