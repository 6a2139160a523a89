/*
 * Tests turning on sync for a project, from the dialog to the saved mode, and starting a copy on
 * this computer. The first test clicks through the real dialog with a folder picker that is left,
 * then fails, then succeeds. The others call the functions directly with fake answers and compare
 * the requests or messages that result. The last one checks that unreleased entries stay hidden.
 */
import type { SyncMode, SyncSettings } from '@qd/contracts/sync.ts';
import type { SyncPort } from '@qd/core/platform/sync.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { QuestionHost } from '#app/askInDialog.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { registerSync } from '../registerSync.tsx';
import { saveFirstSyncMode } from './runFirstSync.tsx';
import { startLocalCopy } from './startLocalCopy.ts';

beforeEach(() => initI18n({ initial: 'en' }));

it('uploads a project once its folder is there, though the mode can’t be saved', async () => {
  const { app: webApp } = startFakeSessionApp({
    answers: {
      'project.GetProject': () => ({ name: 'shop-notes' }),
      'sync.GetSyncSettings': () => {
        throw new Error('');
      },
    },
  });
  // One answer per click on Upload: null for a picker that was left, an error for a folder that is
  // refused, and a label once it is granted.
  const authorizeFolder = vi
    .fn<SyncPort['authorizeFolder']>()
    .mockResolvedValueOnce(null)
    .mockRejectedValueOnce(new Error('INVALID_ARGUMENT: 范围太大'))
    .mockResolvedValueOnce({ localLabel: 'notes' });
  const sync = { authorizeFolder, refresh() {} } as unknown as SyncPort;
  const app = { ...webApp, platform: { ...webApp.platform, sync } };
  registerSync(app, { entries: true });
  render(
    <AppServicesProvider value={app}>
      <QuestionHost app={app} />
    </AppServicesProvider>,
  );
  async function upload(): Promise<void> {
    const button = await screen.findByRole('button', { name: 'Upload' });
    await act(async () => void fireEvent.click(button));
  }

  // Not awaited yet, because it settles only when the dialog has been answered.
  const done = app.bus.call('sync.startFirstSync', { projectId: 'p1' });
  await upload();
  // Leaving the picker is no failure: no alert appears, and the next `upload` still finds the
  // button.
  expect(screen.queryByRole('alert')).toBeNull();
  await upload();
  screen.getByText('This folder is too broad. Choose the project’s own folder');
  await upload();
  await done;
  expect(screen.queryByRole('dialog')).toBeNull();
  // Both messages appear: the mode couldn't be saved, but the folder is granted, so the upload is
  // announced and the dialog closes all the same.
  await screen.findByText(/^Sync setting wasn’t saved/);
  screen.getByText('Uploading “shop-notes” to the cloud');
  expect(authorizeFolder).toHaveBeenCalledWith({ projectId: 'p1', origin: 'attach_cloud' });
});

// Reads as the user's settings, the choice and the requests expected. An unchanged global mode
// saves nothing, and a changed one is saved without a project. Under "custom" the choice is saved
// for p1 alone, as "inherit" if it equals the custom default. That default counts as "auto" when
// absent, so "manual" is written out in the last case.
it.each<[Partial<SyncSettings>, SyncMode, object[]]>([
  [{ mode: 'auto' }, 'auto', []],
  [{ mode: 'auto' }, 'manual', [{ mode: 'manual' }]],
  [{ mode: 'custom', custom_default: 'manual' }, 'manual', [{ mode: 'inherit', project_id: 'p1' }]],
  [{ mode: 'custom' }, 'manual', [{ mode: 'manual', project_id: 'p1' }]],
])('with the user’s %o, the choice %s saves %o', async (user, chosen, saved) => {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: { 'sync.GetSyncSettings': () => user },
  });
  await saveFirstSyncMode(app.api, 'p1', chosen);
  expect(bodiesOf('sync.PutSyncSettings')).toEqual(saved);
});

// A granted folder, a picker that was left, a code with its own wording and one without. The last
// shows just the helper's reason, "disk", after the message's own opening.
it.each([
  [{ localLabel: 'notes' }, 'Started syncing on this computer: notes'],
  [null, 'No folder chosen. You can add one later in Settings · Sync'],
  [
    new Error('CONFLICT: 已关联'),
    'This folder is already linked to another project. Try another one',
  ],
  [new Error('HELPER_ERROR: disk'), 'Didn’t start syncing on this computer: disk'],
])('tells of a copy on this computer: %o', async (answer, text) => {
  const authorizeFolder = async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  const toast = vi.fn();
  // Awaited without a catch: the function reports a refused folder by a toast and must not reject.
  await startLocalCopy({ authorizeFolder, refresh() {} }, 'p1', toast);
  // Comparing the whole list also proves that there is exactly one message per outcome.
  expect(toast.mock.calls.map(([said]) => said)).toEqual([text]);
});

it('keeps what isn’t released out of the interface', async () => {
  const { app } = startFakeSessionApp();
  registerSync(app, { entries: false });
  // Without entries the call has to reject too; hiding the buttons alone would leave the dialog
  // reachable over the bus.
  await expect(app.bus.call('sync.startFirstSync', { projectId: 'p1' })).rejects.toThrow();
  expect([...app.registries.slots.list(), ...app.registries.settingsPanes.list()]).toEqual([]);
});
