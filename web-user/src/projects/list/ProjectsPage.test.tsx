import type { Project } from '@qd/contracts/project.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { ProjectsPage } from './ProjectsPage.tsx';

const nowMs = Date.now();
const ago = (seconds: number) => new Date(nowMs - seconds * 1000).toISOString();
const harbor: Project = { project_id: 'p1', name: 'Harbor', created_at: ago(86_400) };
const shop: Project = {
  ...{ project_id: 'p2', name: 'Shop', created_at: ago(7200), state: 'failed' },
  sources: [{ kind: 'github', repo_full_name: 'tide/tea' }],
};
const idea: Project = { project_id: 'p3', name: 'Idea' };
const sessions = [
  fakeSession({ session_id: 's1', project_id: 'p1', last_activity_at: ago(60) }),
  fakeSession({
    session_id: 's2',
    project_id: 'p1',
    last_activity_at: ago(9000),
    state: 'archived',
  }),
];

async function open(shown: { data?: readonly Project[]; error?: unknown }) {
  const fake = startFakeSessionApp({
    answers: {
      'project.ListProjects': () => ({ projects: shown.data ?? [] }),
      'session.ListRecentSessions': () => ({ sessions }),
    },
  });
  const openNewProject = vi.fn();
  function Stage() {
    const [projects, setProjects] = useState(shown);
    const reload = async () => setProjects(({ data }) => ({ data: data?.slice(1) }));
    return (
      <SidebarStage
        app={fake.app}
        shell={{
          projects: { ...projects, reload } as never,
          sessions: createStore({ lists: { p1: sessions } }),
          openDrawer: () => {},
          openNewProject,
        }}
      >
        <ProjectsPage />
      </SidebarStage>
    );
  }
  render(<Stage />);
  await act(async () => {});
  return { ...fake, openNewProject };
}
const rows = () => screen.queryAllByRole('listitem').map(({ textContent }) => textContent);

beforeEach(() => initI18n({ initial: 'en' }));

it('lists what was used last first, and finds it by its repository too', async () => {
  await open({ data: [idea, shop, harbor] });
  expect(rows()).toEqual([
    'HHarborUpdated 1 min ago·1',
    'SShopSource setup failedtide/teaUpdated 2 hr ago·0',
    'IIdeaNot used yet·0',
  ]);
  const search = screen.getByRole('textbox', { name: 'Search projects' });
  await userEvent.type(search, ' TEA ');
  await vi.waitFor(() => expect(rows()).toHaveLength(1));
  await userEvent.type(search, 'pot');
  await screen.findByText('No matching projects');
  await userEvent.clear(search);
  await userEvent.type(search, '  ');
  await vi.waitFor(() => expect(rows()).toHaveLength(3));
});

it('keeps the list when it can’t be loaded again', async () => {
  await open({ data: [harbor], error: new Error('Down') });
  screen.getByText(/^Couldn’t load projects: Down/);
  expect(rows()).toHaveLength(1);
});

it('offers a first project', async () => {
  const { openNewProject } = await open({ data: [] });
  fireEvent.click(screen.getByRole('button', { name: 'New project' }));
  expect(openNewProject).toHaveBeenCalledWith();
});

it('deletes a project from its menu and goes on in the row beside it', async () => {
  const { bodiesOf } = await open({ data: [shop, idea] });
  screen.getAllByRole('button', { name: 'More actions' })[0]!.focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Delete project…' }));
  const remove = await screen.findByRole('button', { name: 'Delete project' });
  await vi.waitFor(() => expect(remove).toHaveProperty('disabled', false));
  fireEvent.click(remove);
  await vi.waitFor(() => expect(document.activeElement?.textContent).toMatch(/Idea/));
  expect(bodiesOf('project.DeleteProject')).toEqual([{ project_id: 'p2' }]);
  expect(rows()).toHaveLength(1);
});

it('archives the chats of the project whose menu was opened last', async () => {
  const { bodiesOf } = await open({ data: [harbor, shop] });
  const [ofHarbor, ofShop] = screen.getAllByRole('button', { name: 'More actions' });
  fireEvent.click(ofHarbor!);
  // A screen reader presses the next button without the pointer that would close the first menu.
  fireEvent.click(ofShop!);
  fireEvent.click(await screen.findByRole('menuitem', { name: /Archive chats/ }));
  await act(async () => {});
  expect(bodiesOf('session.Archive')).toEqual([]);
});
