import type { Project } from '@qd/contracts/project.ts';
import type { LocalFolderPick } from '@qd/core/ipc/records.ts';
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { NewLocalProjectSheet } from './NewLocalProjectSheet.tsx';

function openSheet({ deviceId = 'd1' as string | null, projects = [] as Project[] } = {}) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'project.ListProjects': () => ({ projects }),
      'project.CreateProject': ({ name }) => ({ project_id: 'p1', name }),
    },
  });
  const platform = {
    ...app.platform,
    registeredDevice: { current: () => deviceId, onChange: () => () => {} },
  };
  const localProjects = {
    pickFolder: vi.fn(async (): Promise<LocalFolderPick | null> => ({
      ...{ token: 't1', name: 'tea-shop', pathHash: 'hash' },
    })),
    bindFolder: vi.fn(async () => {}),
    revealInFinder: async () => {},
    addExtraFolder: async () => null,
  };
  const host = {
    ...{ workspaceId: 'w1', requireVm: () => false, onPlanRequired: () => {} },
    ...{
      guidanceOf: () => null,
      openProject: vi.fn(async () => {}),
      toast: vi.fn(),
      reloadProjects: async () => {},
    },
  };
  const onClose = vi.fn();
  const draw = () =>
    render(
      <AppServicesProvider value={{ ...app, platform }}>
        <NewLocalProjectSheet host={host} localProjects={localProjects} onClose={onClose} />
      </AppServicesProvider>,
    );
  let sheet = draw();
  function reopen(): void {
    sheet.unmount();
    sheet = draw();
  }
  return { reopen, host, localProjects, onClose, created: () => bodiesOf('project.CreateProject') };
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
// Found anew each time: the sheet of the test before may still fade out beside this one.
const press = (name: string) => page.getByRole('button', { name }).click();
const type = (text: string) => userEvent.type(page.getByLabelText('Project name'), text);
const nameField = () => screen.getByLabelText<HTMLInputElement>('Project name');

beforeEach(() => {
  initI18n({ system: ['en-US'] });
});

it('makes a project of a folder, and has the host bind the two', async () => {
  const { host, localProjects, onClose, created } = openSheet();
  expect(button('Create project').disabled).toBe(true);
  await press('Add');
  await vi.waitFor(() => expect(nameField().value).toBe('tea-shop'));
  await type('{Enter}');
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());

  expect(created()).toEqual([expect.objectContaining({ name: 'tea-shop', local_device_id: 'd1' })]);
  expect(localProjects.bindFolder.mock.calls).toEqual([[{ token: 't1', projectId: 'p1' }]]);
  expect(host.toast.mock.calls).toEqual([['Created project tea-shop']]);
});

it('finds the name and the folder again, until the project is made', async () => {
  const { reopen, onClose } = openSheet();
  await type('Tea');
  await press('Add');
  await screen.findByRole('button', { name: 'Remove tea-shop' });
  reopen();
  expect(nameField().value).toBe('Tea');
  await press('Create project');
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  reopen();
  expect([nameField().value, button('Create project').disabled]).toEqual(['', true]);
});

it('says what to install where the system can show no folders', async () => {
  const { host, localProjects } = openSheet();
  localProjects.pickFolder.mockRejectedValue(new Error('NO_FOLDER_DIALOG: Install a portal'));
  await press('Add');
  await vi.waitFor(() => expect(host.toast).toHaveBeenCalled());
  expect(host.toast.mock.calls).toEqual([
    [expect.stringContaining('Install zenity'), { error: true }],
  ]);
});

it('opens the project that a folder has already, in place of a second one', async () => {
  const folder = { run_location: 'local', local_device_id: 'd1', local_path_hash: 'hash' };
  const { host, created } = openSheet({
    projects: [
      { ...folder, project_id: 'p7', name: 'Teas' },
      { ...folder, project_id: 'p8', name: 'Elsewhere', local_device_id: 'd2' },
    ],
  });
  await press('Add');
  await press('Create project');
  await vi.waitFor(() => expect(host.openProject).toHaveBeenCalledWith('p7'));
  expect(host.toast.mock.calls).toEqual([['This folder is already the project “Teas”.']]);
  expect(created()).toEqual([]);
});

it('keeps the project when the folder can’t be bound, and says that it will be asked for', async () => {
  const { host, localProjects } = openSheet();
  localProjects.bindFolder.mockRejectedValue(new Error('No'));
  await type('Shop');
  await press('Add');
  await vi.waitFor(() => expect(button('Create project').disabled).toBe(false));
  await press('Create project');
  await vi.waitFor(() =>
    expect(host.toast).toHaveBeenCalledWith(expect.stringContaining('Created project Shop. The')),
  );
  expect(host.openProject).toHaveBeenCalledWith('p1');
});

it('creates nothing before this computer is registered', async () => {
  const { created } = openSheet({ deviceId: null });
  await press('Add');
  await vi.waitFor(() => expect(button('Create project').disabled).toBe(false));
  await press('Create project');
  await screen.findByText(/This computer isn’t registered yet/);
  expect(created()).toEqual([]);
});

it('says why a folder can’t be taken, and gives the focus back after removing one', async () => {
  const { host, localProjects } = openSheet();
  localProjects.pickFolder.mockRejectedValueOnce(new Error('host: INVALID_ARGUMENT'));
  await press('Add');
  await vi.waitFor(() =>
    expect(host.toast.mock.calls).toEqual([
      ['This folder is too broad. Choose the project’s own folder.', { error: true }],
    ]),
  );
  await press('Add');
  await press('Remove tea-shop');
  await vi.waitFor(() => expect(document.activeElement).toBe(button('Add')));
});
