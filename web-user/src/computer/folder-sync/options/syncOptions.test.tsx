/*
 * Renders the sync controls against a fake session app, clicks through them as a user would, and
 * compares the requests they save. Each test supplies the answers of the service, and the fake
 * records the bodies of 'sync.PutSyncSettings' in the order they were sent. The last test also
 * puts a fake sync port on the platform, to check what pausing and resuming ask of the folders.
 */
import type { PutSyncSettingsRequest, SyncOverride, SyncSettings } from '@qd/contracts/sync.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { SyncFolder, SyncPort } from '@qd/core/platform/sync.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { ProjectSyncMode } from './ProjectSyncMode.tsx';
import { SyncSettingsPane } from './SyncSettingsPane.tsx';

beforeEach(() => initI18n({ initial: 'en' }));

/**
 * The given fields are spread last and so win over the defaults: settings({ mode: 'custom' })
 * still has 'auto' as its effective mode.
 */
const settings = (fields: Partial<SyncSettings>): SyncSettings => ({
  ...{ mode: 'auto', effective_mode: 'auto', effective_source: 'user' },
  ...fields,
});

/**
 * A test's own answers are spread after the echoing one for saves, so a test may replace that too.
 * The saved bodies are read through a function because they come in only after the render.
 */
function open(children: ReactNode, answers: FakeSessionAppOptions['answers'], sync?: SyncPort) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'sync.PutSyncSettings': (body) => settings({ mode: (body as { mode: 'auto' }).mode }),
      ...answers,
    },
  });
  // The port goes on copies of the app and its platform. Without one, sync is undefined, as on a
  // platform that can't sync folders.
  const shown = { ...app, platform: { ...app.platform, sync } };
  render(<SettingsStage app={shown}>{children}</SettingsStage>);
  return { saved: () => bodiesOf('sync.PutSyncSettings') as unknown as PutSyncSettingsRequest[] };
}

/**
 * The async act lets the promises that a click sets off settle, so the next line sees the updated
 * screen.
 */
const press = async (element: HTMLElement) => act(async () => void fireEvent.click(element));

// In the first case the user's mode has to become 'custom', with the old 'auto' as its default,
// before the project gets its own; the order of the two requests is part of the check. In the
// second the choice equals the default, so 'inherit' is saved and not a fixed 'auto'.
it.each<{
  why: string;
  user: Partial<SyncSettings>;
  project: SyncSettings['effective_mode'];
  choice: string;
  saved: PutSyncSettingsRequest[];
}>([
  {
    why: 'so that the others go on as before',
    user: { mode: 'auto' },
    project: 'auto',
    choice: 'Manual',
    saved: [
      { mode: 'custom', custom_default: 'auto' },
      { mode: 'manual', project_id: 'p1' },
    ],
  },
  {
    why: 'by following, where the default is the same',
    user: { mode: 'custom' },
    project: 'manual',
    choice: 'Auto',
    saved: [{ mode: 'inherit', project_id: 'p1' }],
  },
])('sets one project apart $why', async ({ user, project, choice, saved: expected }) => {
  // One answer serves both levels: a request with a project_id is the project's read, one without
  // it the user's.
  const { saved } = open(<ProjectSyncMode projectId="p1" />, {
    'sync.GetSyncSettings': ({ project_id }) =>
      settings(project_id ? { mode: 'inherit', effective_mode: project } : user),
  });
  // This text shows that the settings have arrived; a click before that would have nothing to go
  // by.
  await screen.findByText(/^Follows your global setting/);
  await press(screen.getByRole('radio', { name: choice }));
  expect(saved()).toEqual(expected);
});

it('gives projects and chats a mode of their own, and takes it from all of them again', async () => {
  // The fake reads this variable at each call, so assigning to it changes what the next listing
  // returns.
  let overrides: SyncOverride[] = [
    { scope: 'project', scope_id: 'p1', mode: 'manual', effective_mode: 'manual' },
    { scope: 'session', scope_id: 's1', mode: 'auto', effective_mode: 'auto' },
  ];
  const { saved } = open(<SyncSettingsPane />, {
    'sync.GetSyncSettings': () => settings({ mode: 'custom', custom_default: 'manual' }),
    'sync.ListSyncOverrides': () => ({ overrides }),
    'project.ListProjects': () => ({ projects: [{ project_id: 'p1', name: 'Tea shop' }] }),
    'session.GetSession': () => ({ session_id: 's1', project_id: 'p1', title: 'Mend the cart' }),
  });
  await press(await screen.findByRole('button', { name: /Default: Manual · 2 set individually/ }));
  const dialog = within(screen.getByRole('dialog'));
  await press(await dialog.findByRole('button', { name: 'Show chats · Tea shop' }));
  await press(await dialog.findByRole('button', { name: 'Chat · Mend the cart sync: Auto' }));
  await press(screen.getByRole('option', { name: 'Follow project (Manual)' }));
  // From here on a listing finds nothing left, while the pane still holds the two overrides that
  // it has to reset.
  overrides = [];
  await press(dialog.getByRole('button', { name: 'Reset all' }));
  // The chat appears twice: first when it is set to follow its project, then in the reset, since
  // the fake listing kept its override after the first save.
  expect(saved()).toEqual([
    { mode: 'inherit', session_id: 's1' },
    { mode: 'inherit', project_id: 'p1' },
    { mode: 'inherit', session_id: 's1' },
  ]);
  // The count falls to 0, yet the chat stays in the list, so it doesn't vanish under the user's
  // hand.
  dialog.getByRole('radio', { name: 'Customized 0' });
  dialog.getByText('Mend the cart');
});

it('shows what the service doesn’t offer as unavailable, not as a failure', async () => {
  open(<SyncSettingsPane />, {
    'sync.GetSyncSettings': () => {
      // useSyncSettings turns this code into isUnavailable and withholds the error, hence no alert
      // below.
      throw new ApiError('NOT_IMPLEMENTED', '还没有', 501);
    },
  });
  await screen.findByText('Not available yet');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByRole<HTMLButtonElement>('radio', { name: 'Manual' }).disabled).toBe(true);
});

it('pauses and resumes all folders but those that wait for the user, and says what failed', async () => {
  // Folder 'a' is active, 'b' is simply paused, and 'c' is paused for a reason that only the user
  // can clear.
  const folders = ['a', 'b', 'c'].map((id): SyncFolder => ({
    syncFolderId: id,
    projectId: id,
    status: id === 'a' ? 'active' : 'paused',
  }));
  folders[2]!.pauseReason = 'conflict';
  // A failure for 'b' must not undo the change to 'a', whose entry is replaced so that the next
  // read shows its new status.
  const pause = vi.fn(async (id: string, paused: boolean) => {
    if (id === 'b') throw new Error('UNAVAILABLE: 服务不可用');
    folders[0] = { ...folders[0]!, status: paused ? 'paused' : 'active' };
    return {};
  });
  // The port never sends an event, so the pane can learn of a new status only by reading the
  // folders again.
  const port = { folders: async () => [...folders], onEvent: () => () => {}, pause, refresh() {} };
  open(
    <SyncSettingsPane />,
    { 'sync.GetSyncSettings': () => settings({}) },
    port as unknown as SyncPort,
  );
  // The button is disabled until the folders have been read.
  await vi.waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Pause' }).disabled).toBe(false),
  );
  await press(screen.getByRole('button', { name: 'Pause' }));
  await screen.findByText('Sync is paused');
  await press(screen.getByRole('button', { name: 'Resume' }));
  await screen.findByText(/^Couldn’t resume sync: The service is temporarily unavailable/);
  // Pausing touches only 'a', the one still active. Resuming tries 'a' and 'b', and leaves out 'c'
  // because of its conflict.
  expect(pause.mock.calls).toEqual([
    ['a', true],
    ['a', false],
    ['b', false],
  ]);
});
