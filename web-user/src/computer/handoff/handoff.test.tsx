import type { Session } from '@qd/contracts/session.ts';
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { SyncEvent, SyncPort } from '@qd/core/platform/sync.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { QuestionHost } from '#app/askInDialog.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { handOver } from './handOver.ts';
import { handoffErrorText } from './handoffErrorText.ts';
import { pushProgressText, usePushProgress } from './pushProgress.ts';

beforeEach(() => initI18n({ initial: 'en' }));

let count = 0;

/** A chat on a computer whose program answers as the test says. */
function open(fields: Partial<Session> = {}, answers: FakeSessionAppOptions['answers'] = {}) {
  const { app: webApp } = startFakeSessionApp({ answers });
  const events = createListeners<HelperEvent>();
  const files = createListeners<SyncEvent>();
  const request = vi.fn<HelperPort['request']>(async () => ({}));
  const helper = { request, onEvent: events.add } as unknown as HelperPort;
  const authorizeFolder = vi.fn(async () => ({}));
  const sync = { onEvent: files.add, authorizeFolder } as unknown as SyncPort;
  const app = { ...webApp, platform: { ...webApp.platform, helper, sync } };
  // Moves are remembered for the whole page.
  const session = fakeSession({ ...fields, session_id: `s${(count += 1)}` });
  const { session_id: sessionId } = session;
  const toast = vi.fn();

  function Progress() {
    const push = usePushProgress(sessionId);
    return <output>{push ? pushProgressText(push).en : 'still'}</output>;
  }
  render(
    <AppServicesProvider value={app}>
      <QuestionHost app={app} />
      <Progress />
    </AppServicesProvider>,
  );
  return {
    app,
    request,
    move: (side: 'cloud' | 'local') => act(() => handOver(app, session, side, toast)),
    begin: (side: 'cloud' | 'local') => handOver(app, session, side, toast),
    tell: (status: string, error?: string, id = sessionId) =>
      act(async () => {
        const handoff = { handoffId: 'h1', sessionId: id, toSide: 'cloud', status, error };
        events.emit({ type: 'handoff.event', data: { kind: 'updated', handoff } });
      }),
    push: (event: object) =>
      act(async () => files.emit({ sessionId, direction: 'push', ...event } as SyncEvent)),
    said: () => toast.mock.calls.map(([text]) => text as string),
    progress: () => screen.getByText(/still|Syncing/).textContent,
  };
}

it('moves a chat to the cloud, and follows its files until they are there', async () => {
  const { begin, request, said, push, progress, tell } = open();
  await act(() => Promise.all([begin('cloud'), begin('cloud')]));
  expect(request.mock.calls).toEqual([
    ['handoff.start', { session_id: expect.any(String), to_side: 'cloud' }],
  ]);
  expect(said()).toEqual(['The next turn runs on your cloud server']);
  expect(progress()).toBe('Syncing files');
  await push({ kind: 'progress', filesDone: 12, filesTotal: 10 });
  expect(progress()).toBe('Syncing files · 10 / 10');
  await push({ kind: 'progress', filesDone: 1, filesTotal: 2, direction: 'pull' });
  await tell('failed', 'SYNC_FAILED', 'another');
  expect(progress()).toBe('Syncing files · 10 / 10');
  await tell('failed', 'SYNC_FAILED');
  expect(progress()).toBe('still');
  expect(said().slice(1)).toEqual(['Files failed to sync. Try again shortly']);
});

it('follows the files of a second move when the first one never told its end', async () => {
  const { move, progress } = open();
  await move('cloud');
  await move('cloud');
  expect(progress()).toBe('Syncing files');
});

it('hears of a failure that comes before the answer', async () => {
  const { begin, request, said, progress, tell } = open();
  const answer = Promise.withResolvers<unknown>();
  request.mockReturnValue(answer.promise);
  const moved = begin('cloud');
  await vi.waitFor(() => expect(request).toHaveBeenCalled());
  await tell('failed', 'PROJECT_TOO_LARGE');
  answer.resolve({});
  await act(() => moved);
  expect(said()).toEqual(['This project is too large to move to the cloud server']);
  expect(progress()).toBe('still');
});

it('asks how far an agent may go on this computer, once', async () => {
  const asking = open();
  const begun = asking.begin('local');
  fireEvent.click(await screen.findByRole('radio', { name: /^Approve for me/ }));
  fireEvent.click(screen.getByRole('button', { name: 'Continue on this computer' }));
  await act(() => begun);
  expect(asking.request.mock.calls[0]![1]).toMatchObject({ local_permission_mode: 'auto' });

  const refused = open();
  const stayed = refused.begin('local');
  fireEvent.click(await screen.findByRole('button', { name: 'Cancel' }));
  await act(() => stayed);
  expect(refused.request).not.toHaveBeenCalled();

  const known = open({ local_permission_mode: 'ask' });
  await known.move('local');
  expect(known.request.mock.calls[0]![1]).not.toHaveProperty('local_permission_mode');
});

it('uploads a project first that is only here', async () => {
  const { app, move, request, said } = open(
    { project_id: 'p1' },
    { 'project.GetProject': () => ({ run_location: 'local' }) },
  );
  const remove = app.bus.handle('sync.startFirstSync', () => {});
  await move('cloud');
  expect([request.mock.calls, said()]).toEqual([[], []]);
  remove();
  await move('cloud');
  expect(said()).toEqual(['Upload to the cloud before moving to the cloud server']);
});

it('tries again with a folder from the user, and no third time', async () => {
  const { begin, request, said } = open({ project_id: 'p1', local_permission_mode: 'ask' });
  request.mockRejectedValue(new Error('NO_SYNC_FOLDER: none'));
  const begun = begin('local');
  fireEvent.click(await screen.findByRole('button', { name: /Allow|Choose/ }));
  await act(() => begun);
  expect(request).toHaveBeenCalledTimes(2);
  expect(said()).toEqual([
    'Access allowed for This project',
    'This project has no authorized folder on this computer yet, so you can’t switch',
  ]);
});

it('opens the conflicts that hold a chat back, and is quiet when the user has refused', async () => {
  const { app, move, request, said } = open({ project_id: 'p1' });
  const opened = vi.fn();
  app.bus.handle('sync.openConflicts', opened);
  request.mockRejectedValue(new Error('OPEN_CONFLICTS: 2'));
  await move('cloud');
  expect(opened).toHaveBeenCalledWith({ projectId: 'p1' });
  request.mockRejectedValue(new Error('CANCELLED: no'));
  await move('cloud');
  expect(said()).toHaveLength(1);
});

it.each([
  [
    'CONFLICT',
    'taken [reason=exec_on_other_machine]',
    /^This task’s tools run on another computer/,
  ],
  ['FAILED', 'files_not_synced', /^Couldn’t switch: Files haven’t finished syncing/],
  ['FORBIDDEN', 'CODE: not yours', /^Couldn’t switch: You don’t have permission/],
  ['constructor', '', /^Couldn’t switch. Try again shortly$/],
])('explains %s "%s"', (code, message, text) => {
  expect(handoffErrorText(code, message)).toMatch(text);
});
