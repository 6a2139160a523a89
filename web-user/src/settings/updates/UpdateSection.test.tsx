/*
 * Tests the update button, notices and section together, on a fake platform whose host statuses
 * the tests push themselves. They cover a platform without updates, the way from download to a
 * restart that waits for a task, and a setting that the host refuses. The parts share one
 * controller, so a click on the button can open the dialog.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeUpdates } from '#testing/fakeUpdates.ts';
import { UpdateButton } from './UpdateButton.tsx';
import { UpdateNotices } from './UpdateNotices.tsx';
import { UpdateSection } from './UpdateSection.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * Renders the parts with only the services they use. The session gives the waiting text a title to
 * show in place of an id.
 */
async function show(platform: AppServices['platform']) {
  const stores = createStores();
  stores.sessions.upsertSessions([fakeSession({ title: 'Offline search' })]);
  const view = render(
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={{ platform, stores } as AppServices}>
        <UpdateNotices>
          <UpdateSection />
          <UpdateButton />
        </UpdateNotices>
      </AppServicesProvider>
    </PlatformProvider>,
  );
  // Lets the first reads of status, preferences and last version finish, so their updates fall
  // inside `act`.
  await act(async () => {});
  return view;
}

it('shows nothing where the app can’t update itself', async () => {
  const { container } = await show(fakePlatform());
  expect(container.textContent).toBe('');
});

it('leads from a download to the restart, which names what it waits for', async () => {
  const { platform, updates, push } = fakeUpdates();
  await show(platform);
  act(() => push({ state: 'downloading', version: '0.1.13', percent: 42 }));
  expect(screen.getByRole('progressbar').ariaValueNow).toBe('42');
  expect(screen.getByRole('button', { name: 'Downloading update · 42%' })).toBeInstanceOf(
    HTMLButtonElement,
  );

  // A running task makes the dialog offer "Restart after tasks" instead of an immediate restart.
  updates.localTasks = async () => ['s1'];
  act(() => push({ state: 'downloaded', version: '0.1.13' }));
  fireEvent.click(screen.getByRole('button', { name: 'Restart to update · v0.1.13' }));
  await screen.findByRole('dialog', { name: 'Tolvenar Cloud 0.1.13 is ready' });
  // Stands in for a host that puts the install off until `s1` has ended.
  updates.install = async () =>
    push({ state: 'downloaded', version: '0.1.13', restart: 'waiting', waitingFor: ['s1'] });
  await act(async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Restart after tasks' }));
  });
  screen.getByText('Waiting for “Offline search” to finish');
  const cancel = vi.spyOn(updates, 'cancelInstall');
  fireEvent.click(screen.getByRole('button', { name: 'Cancel restart' }));
  expect(cancel).toHaveBeenCalledOnce();
});

it('puts a switch back that the host refuses, and says why', async () => {
  const { platform } = fakeUpdates();
  await show(platform);
  const isOn = (name: RegExp) => screen.getByRole('switch', { name }).ariaChecked;
  await act(async () => {
    fireEvent.click(screen.getByRole('switch', { name: /check/ }));
  });
  // Turning off the check shows the download as off too, since `areUpdatesAutomatic` needs both.
  expect([isOn(/check/), isOn(/download/)]).toEqual(['false', 'false']);
  // From here the host refuses, so the switch turned on by the next click must fall back to off.
  platform.system!.setPrefs = () => Promise.reject(new Error('Too fast'));
  await act(async () => {
    fireEvent.click(screen.getByRole('switch', { name: /check/ }));
  });
  expect(isOn(/check/)).toBe('false');
  screen.getByText(/Couldn’t save/);
});
