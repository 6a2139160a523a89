/*
 * Tests the notices on their whole way from a helper event to the card in a chat, and then the
 * store alone. `open` builds an app with a fake helper, registers the notices and renders the
 * timeline slot for one session; its `tell` sends events for that session. The last test leaves
 * the interface out and counts how often a subscriber is called.
 */
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SessionSlot } from '#app/slots/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { registerRunNotices } from './registerRunNotices.tsx';
import { createRunNotices } from './runNotices.ts';

beforeEach(() => initI18n({ initial: 'en' }));

function open(control_side = 'local') {
  const { app: webApp } = startFakeSessionApp();
  const events = createListeners<HelperEvent>();
  // The notices use nothing of the helper but `onEvent`, so the cast stands in for the rest.
  const helper = { onEvent: events.add } as unknown as HelperPort;
  // The slot entry depends on `canRunLocal`, so without it no card would show.
  const caps = { ...webApp.platform.caps, canRunLocal: true };
  const app = { ...webApp, platform: { ...webApp.platform, caps, helper } };
  // With this pane registered, a harness failure gets its button.
  app.registries.settingsPanes.register({
    ...{ id: 'runner', group: 'personal', label: '', view: () => null },
  });
  const opened = vi.fn();
  app.bus.handle('settings.open', opened);
  registerRunNotices(app);
  render(
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <SessionSlot name="timeline.notice" session={fakeSession({ control_side })} />
      </AppServicesProvider>
    </PlatformProvider>,
  );
  // `act` lets React apply the change before the test looks at the screen. The id `s1` has to be
  // that of the rendered session, as the card asks the store for its own session only.
  const tell = (data: object) =>
    act(async () => {
      events.emit({ type: 'local_run.event', data: { sessionId: 's1', ...data } });
    });
  return { app, opened, tell };
}

/**
 * Both fields can be left out, to send a failure that the parser has to complete.
 */
const lost = (reason?: string, what?: string) => ({ kind: 'delivery_failed', reason, what });

it('says what was lost and what helps, until the task goes on', async () => {
  const { opened, tell } = open();
  await tell(lost('HARNESS_OLD', 'approval'));
  expect((await screen.findByRole('status')).textContent).toBe(
    'Local task couldn’t resume automatically Runtimes' +
      'The harness on this computer needs an update. The approval you just sent wasn’t delivered to this computer. Fix it in Runtimes and send again, or continue this chat on a cloud server.',
  );
  fireEvent.click(screen.getByRole('button', { name: 'Runtimes' }));
  expect(opened).toHaveBeenCalledWith({ paneId: 'runner' });

  // Without a reason and a kind of content, the parser puts in `UNKNOWN` and `message`. `UNKNOWN`
  // isn't a harness code, so the button goes away too.
  await tell(lost());
  expect(screen.getByRole('status').textContent).toContain('Error code UNKNOWN. The message you');
  expect(screen.queryByRole('button')).toBeNull();
  await tell({ kind: 'resumed' });
  expect(screen.queryByRole('status')).toBeNull();
});

it('forgets it when the user has gone', async () => {
  const { app, tell } = open();
  // The account has to be signed in first, so that signing out below is a change.
  app.stores.account.setState({ status: 'signedIn', userId: 'u1' });
  await tell(lost('another_local_run'));
  await screen.findByRole('status');
  await act(async () => app.stores.account.setState({ status: 'signedOut' }));
  expect(screen.queryByRole('status')).toBeNull();
});

it('tells its listeners only of changes', () => {
  const events = createListeners<HelperEvent>();
  const notices = createRunNotices({ onEvent: events.add });
  const heard = vi.fn();
  notices.subscribe(heard);
  const tell = (data: object) => events.emit({ type: 'local_run.event', data });
  // None of these three changes the store: there is nothing to clear for `s1`, an empty session id
  // is dropped, and `started` is a kind the parser doesn't take.
  tell({ sessionId: 's1', kind: 'resumed' });
  tell({ sessionId: '', ...lost('HARNESS_OLD') });
  tell({ sessionId: 's1', kind: 'started' });
  expect(heard).toHaveBeenCalledTimes(0);
  // The repeated failure is told once. The one after it has the same reason but another `what`,
  // and so counts as a change.
  for (let count = 0; count < 2; count += 1) tell({ sessionId: 's1', ...lost('HARNESS_OLD') });
  expect(heard).toHaveBeenCalledTimes(1);
  tell({ sessionId: 's1', ...lost('HARNESS_OLD', 'approval') });
  expect(heard).toHaveBeenCalledTimes(2);
});
