import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastBridge } from '#kit/ui/index.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { isGithubReturnPending, markGithubReturn } from './githubReturn.ts';
import { useNewProject } from './useNewProject.tsx';

const GRANT = { connector_ref: 'c1', type: 'github', status: 'active' };

interface Stage {
  gated?: boolean;
  /** The computer can have projects in its folders. */
  canLocal?: boolean;
  state?: object;
  grants?: object[];
}

function openShell({ gated = false, canLocal = false, state, grants = [GRANT] }: Stage = {}) {
  const { app } = startFakeSessionApp({
    answers: {
      'connector.ListGrants': () => ({ grants }),
      'connector.ListGithubRepos': () => ({ repos: [] }),
      'project.CreateProject': () => ({ project_id: 'p1', name: 'shop' }),
    },
  });
  const caps = { ...app.platform.caps, canLocalFiles: canLocal };
  const localProjects = canLocal ? {} : undefined;
  const services = { ...app, platform: { ...app.platform, caps, localProjects } } as typeof app;
  const openPlan = vi.fn<WorkspaceState['plan']['open']>();
  const workspace = {
    workspace: { workspace_id: 'w1' },
    requireVm: () => true,
    plan: { gated, open: openPlan },
  } as unknown as WorkspaceState;
  const reload = vi.fn(async () => {});
  const showToast = vi.fn();
  const shell = { projects: { reload }, hasPage: () => true } as unknown as ShellValue;

  const now: { open?: ShellValue['openNewProject']; location?: ReturnType<typeof useLocation> } =
    {};
  function Shell() {
    const { openNewProject, element } = useNewProject(() => {});
    now.open = openNewProject;
    now.location = useLocation();
    return element;
  }
  render(
    <MemoryRouter initialEntries={[{ pathname: '/activity', search: '?a=1', state }]}>
      <AppServicesProvider value={services}>
        <WorkspaceContext value={workspace}>
          <ShellContextProvider value={shell}>
            <ToastBridge push={showToast}>
              <Shell />
            </ToastBridge>
          </ShellContextProvider>
        </WorkspaceContext>
      </AppServicesProvider>
    </MemoryRouter>,
  );
  return { now, openPlan, reload, showToast };
}

/** Which sheet is open: by what only it has. */
async function openSheet(): Promise<string> {
  await screen.findByRole('dialog');
  if (screen.queryByText('Source folders')) return 'folder';
  return screen.getByRole('radio', { checked: true, name: /New|GitHub|local/ }).textContent;
}

beforeEach(() => {
  initI18n({ system: ['en-US'] });
  sessionStorage.clear();
});

it.each([
  { kind: 'any', opens: 'Import from GitHub' },
  { kind: 'new', opens: 'New' },
  { kind: 'local', canLocal: true, opens: 'folder' },
  { kind: 'any', canLocal: true, opens: 'Import from GitHub' },
  { kind: 'any', canLocal: true, gated: true, opens: 'folder' },
  // A browser has no folders to offer.
  { kind: 'local', opens: 'Import from GitHub' },
] as const)('opens "$opens" for $kind', async ({ kind, opens, ...stage }) => {
  const { now } = openShell(stage);
  act(() => now.open!(kind));
  expect(await openSheet()).toBe(opens);
});

it('offers the plan first where the cloud needs one, then goes on', async () => {
  const { now, openPlan } = openShell({ gated: true, canLocal: true });
  act(() => now.open!('cloud', ['tea/shop']));
  const [options] = openPlan.mock.calls[0]!;
  expect(options).toMatchObject({
    action: 'project',
    intent: { kind: 'github.import', repos: ['tea/shop'] },
  });
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => options!.resume!());
  await screen.findByText(/repository selected/);
});

it('keeps the open sheet, and with it an upload, when another one is asked for', async () => {
  const { now } = openShell({ canLocal: true });
  act(() => now.open!('new'));
  expect(await openSheet()).toBe('New');
  act(() => now.open!('local'));
  expect(await openSheet()).toBe('New');
});

it('leaves whoever closes the sheet where they are, also while the new project is being listed', async () => {
  const { now, reload, showToast } = openShell({ grants: [] });
  const listed = Promise.withResolvers<void>();
  reload.mockReturnValue(listed.promise);
  act(() => now.open!('new'));
  fireEvent.click(await screen.findByRole('button', { name: 'Create project' }));
  await vi.waitFor(() => expect(reload).toHaveBeenCalled());
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  await act(async () => listed.resolve());
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith('Created project shop'));
  expect(now.location?.pathname).toBe('/activity');
});

it('goes on with the import for which the user has paid, once', async () => {
  const repos = ['tea/shop', 'tea/menu', 'tea/shop', '../x', 7];
  const state = { plusResume: 'project', plusIntent: { kind: 'github.import', repos } };
  const { now } = openShell({ state });
  expect((await screen.findByText(/repositories selected/)).textContent).toMatch(/^2 /);
  expect(now.location).toMatchObject({ pathname: '/activity', search: '?a=1', state: null });
});

it('opens again when the user has connected GitHub', async () => {
  markGithubReturn();
  const grants: object[] = [];
  const { now } = openShell({ grants });
  await vi.waitFor(() => expect(isGithubReturnPending()).toBe(true));
  grants.push(GRANT);
  await vi.waitFor(async () => {
    window.dispatchEvent(new Event('focus'));
    expect(isGithubReturnPending()).toBe(false);
  });
  expect(await openSheet()).toBe('Import from GitHub');
  await vi.waitFor(() => expect(now.location?.pathname).toBe('/'));
  markGithubReturn();
  expect(isGithubReturnPending(Date.now() + 60 * 60 * 1000)).toBe(false);
});
