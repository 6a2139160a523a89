/*
 * Tests the host from the outside: a command on the app's bus opens a dialog over a page, and the
 * command's promise shows when that dialog is gone. `onDone` and `onGone` are kept apart, since a
 * dialog may go without having brought a source.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { handleNewSources, NewSourceHost } from './index.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

function openHost(config: object) {
  const { app } = startFakeSessionApp({ answers: { 'account.GetModelConfig': () => config } });
  const openSettings = vi.fn();
  app.bus.handle('settings.open', openSettings);
  handleNewSources(app);
  const { unmount } = render(
    <SidebarStage app={app}>
      <NewSourceHost>page</NewSourceHost>
    </SidebarStage>,
  );
  const [onDone, onGone] = [vi.fn(), vi.fn()];
  // The promise isn't awaited here, as it settles only once the dialog is gone; `onGone` records
  // that moment.
  const ask = (kind: 'sub' | 'key') =>
    act(async () => void app.bus.call('settings.addModelSource', { kind, onDone }).then(onGone));
  return { ask, openSettings, onDone, onGone, unmount };
}

it('leads to the account where nothing can be connected, and lets whoever asked go on', async () => {
  const { ask, openSettings, onDone, onGone } = openHost({ available_providers: [] });
  await ask('sub');
  await waitFor(() => expect(onGone).toHaveBeenCalledOnce());
  expect(openSettings).toHaveBeenCalledExactlyOnceWith({ paneId: 'account' });
  expect(onDone).not.toHaveBeenCalled();
});

it('asks over any page, and ends with it', async () => {
  const { ask, openSettings, onGone, unmount } = openHost({ available_providers: ['claude'] });
  await ask('sub');
  await screen.findByRole('dialog', { name: 'Add a subscription' });
  await ask('key');
  await screen.findByRole('dialog', { name: 'Add API key' });
  // The second request took the place of the first, so only the first caller has gone on.
  expect(onGone).toHaveBeenCalledOnce();

  unmount();
  // Unmounting closes the request still open, which brings the count to 2.
  await waitFor(() => expect(onGone).toHaveBeenCalledTimes(2));
  expect(openSettings).not.toHaveBeenCalled();
});
