/*
 * Drives the settings pane as a user would, by accessible roles and English labels, against a fake
 * session app whose answers each test can set. openPane starts that app, lays the platform
 * overrides over its own, renders the pane and lets the first loads settle. The small helpers then
 * press, choose and toggle, or read back what is shown. Local storage and the language are reset
 * before each test, because the assertions match English text and must not see preferences left by
 * an earlier one.
 */
import type { Workspace, WorkspaceSettings } from '@qd/contracts/workspace.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { tellOfDoubt } from '#app/services/askAgain.ts';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { GeneralPane } from './GeneralPane.tsx';

interface PaneOptions {
  answers?: FakeSessionAppOptions['answers'];
  platform?: Partial<Platform>;
  settings?: WorkspaceSettings;
}

async function openPane({ answers, platform, settings }: PaneOptions = {}) {
  const fake = startFakeSessionApp({ answers });
  Object.assign(fake.app.platform, platform);
  // Plays the part of fetching the workspace anew: the pane is drawn again with the body of the
  // last workspace.UpdateSettings call, whose settings replace those the test began with. It may
  // name page and stage, declared further down, because it isn't called before the first render
  // has returned.
  const reloadWorkspace = vi.fn(async () => {
    const saved = fake.bodiesOf('workspace.UpdateSettings').at(-1) as Partial<Workspace>;
    page.rerender(stage(saved));
  });
  const stage = (workspace: Partial<Workspace>) => (
    <SettingsStage app={fake.app} workspace={workspace} reloadWorkspace={reloadWorkspace}>
      <GeneralPane />
    </SettingsStage>
  );
  const page = render(stage({ settings }));
  // Lets promises started by mounting settle inside act, so that a test doesn't begin on a
  // half-loaded pane.
  await act(async () => {});
  return { ...fake, reloadWorkspace };
}

const press = (name: string | RegExp) =>
  act(async () => screen.getByRole('button', { name }).click());
async function choose(select: string, option: string): Promise<void> {
  // The pattern fixes only the label and its colon, so the button is found whatever option is
  // chosen at the moment.
  await press(new RegExp(`^${select}:`));
  await act(async () => screen.getByRole('option', { name: option }).click());
}
const chosenIn = (select: string) =>
  screen.getByRole('button', { name: new RegExp(`^${select}:`) }).textContent;
const isOn = (name: string) => screen.getByRole('switch', { name }).ariaChecked === 'true';
const toggle = (name: string) => act(async () => screen.getByRole('switch', { name }).click());

beforeEach(() => {
  localStorage.clear();
  initI18n({ initial: 'en' });
});

it('gives agents full access only after the user has said yes', async () => {
  const permission = 'Default permission on this computer';
  const confirm = vi.fn(async () => false);
  await openPane({ platform: { confirm } });
  await choose(permission, 'Ask for approval');
  expect(confirm).not.toHaveBeenCalled();
  await choose(permission, 'Full access');
  // The refusal leaves the earlier choice in place, since the preference is written only after a
  // yes.
  expect(chosenIn(permission)).toBe('Ask for approval');
  confirm.mockResolvedValue(true);
  await choose(permission, 'Full access');
  expect(chosenIn(permission)).toBe('Full access');
});

it('keeps the user’s choice over what is still loading, and takes back what isn’t saved', async () => {
  const delivery = 'Messages sent mid-turn';
  const loading = Promise.withResolvers<object>();
  let isRefused = true;
  const { bodiesOf } = await openPane({
    answers: {
      'config.GetConfig': () => (bodiesOf('config.GetConfig').length > 2 ? {} : loading.promise),
      'config.PutConfig': () => {
        if (isRefused) throw toApiError(409, { code: 'CONFLICT' });
      },
    },
  });
  await choose(delivery, 'Steer');
  expect(chosenIn(delivery)).toBe('Queue');
  screen.getByText('Settings just changed elsewhere and were refreshed. Try again.');

  isRefused = false;
  await choose(delivery, 'Steer');
  // The load that was held back now ends with the older value. It must not put Queue back over the
  // Steer that was saved in the meantime.
  await act(async () => loading.resolve({ default_message_delivery: 'queue' }));
  expect(chosenIn(delivery)).toBe('Steer');
});

it('shows what the service has stored, also when the answer to a later choice got lost', async () => {
  const delivery = 'Messages sent mid-turn';
  let stored: object = {};
  let isLost = false;
  await openPane({
    answers: {
      'config.GetConfig': () => stored,
      'config.PutConfig': (config) => {
        // The config is stored before the throw: the write took effect and only its answer is
        // lost, which the client can't tell from a write that never arrived.
        stored = config;
        if (isLost) throw new NetworkError();
      },
    },
  });
  await choose(delivery, 'Steer');
  isLost = true;
  await choose(delivery, 'Queue');
  await act(async () => tellOfDoubt());
  expect(chosenIn(delivery)).toBe('Queue');
});

it('archives after the days that were chosen, also when they come from elsewhere', async () => {
  let isDown = true;
  const { bodiesOf, reloadWorkspace } = await openPane({
    settings: { auto_archive_days: 14 },
    answers: {
      'workspace.UpdateSettings': ({ settings }) => {
        if (isDown) throw toApiError(500, { code: 'INTERNAL', message: 'Down' });
        return { settings };
      },
    },
  });
  // The list is opened by hand to read its options. The choice below then clicks in that open list
  // instead of using choose, which would press the button again.
  await press(/^Auto-archive:/);
  const options = screen.getAllByRole('option').map(({ textContent }) => textContent);
  // The stored 14 isn't one of the other choices, so it comes as an extra option at the end, not
  // sorted in between 7 and 30.
  expect(options).toEqual(['Never', 'After 7 days', 'After 30 days', 'After 14 days']);
  await act(async () => screen.getByRole('option', { name: 'Never' }).click());
  screen.getByText(/^Couldn’t save: /);
  expect(chosenIn('Auto-archive')).toBe('After 14 days');

  isDown = false;
  await choose('Auto-archive', 'Never');
  expect(chosenIn('Auto-archive')).toBe('Never');
  expect(bodiesOf('workspace.UpdateSettings').at(-1)).toEqual({
    workspace_id: 'w1',
    settings: { auto_archive_days: 0 },
  });
  // Two saves were tried, but the one that failed with 500 must not reload the workspace.
  expect(reloadWorkspace).toHaveBeenCalledTimes(1);
  expect(screen.queryByText(/^Couldn’t save: /)).toBeNull();
});

it('shows kinds of notifications once the system allows any, and follows its settings', async () => {
  const notify = {
    permission: vi.fn(async () => 'default' as 'default' | 'denied'),
    requestPermission: vi.fn(async () => 'granted' as const),
    ...{ show: async () => {}, setBadge: () => {} },
  };
  const caps = { ...fakePlatform().caps, canSystemNotify: true };
  await openPane({ platform: { caps, notify } });
  // Matches Task completed, Task issues and Needs your attention, but not the System notifications
  // switch, so 3 means that each kind has its row.
  const kinds = () => screen.queryAllByRole('switch', { name: /^(Task|Needs) / }).length;
  expect(kinds()).toBe(0);
  await press('Allow notifications');
  expect(kinds()).toBe(3);
  await toggle('Task issues');
  expect([isOn('Task completed'), isOn('Task issues')]).toEqual([true, false]);

  notify.permission.mockResolvedValue('denied');
  // Coming back to the window makes the pane read the permission again, which is how it learns of
  // a change made in the system's settings.
  await act(async () => void fireEvent.focus(window));
  screen.getByText('Not allowed');
  expect(kinds()).toBe(0);
  // The system has been asked and won't ask again.
  await toggle('System notifications');
  // Switching on again runs the request, which reads the permission first, finds 'denied' and
  // stops there. The count stays at the 1 from the Allow button.
  await toggle('System notifications');
  expect([isOn('System notifications'), notify.requestPermission.mock.calls.length]).toEqual([
    true,
    1,
  ]);
});

it('offers to stay in the system’s bar where there is one', async () => {
  await openPane();
  expect(screen.queryByRole('switch', { name: 'Keep in the menu bar' })).toBeNull();
  // Without this the next pane would be drawn beside the first, and the queries would search both.
  cleanup();

  const prefs = { keepInMenuBar: true, autoCheckUpdates: true, autoDownloadUpdates: true };
  const setPrefs = vi.fn(async () => Promise.reject(new Error('Too many requests')));
  // getPrefs reads this at each call, so setting it to true further down changes what the pane
  // opened after that loads.
  let hasTrayArea = false;
  const getPrefs = async () => ({ ...prefs, hasTrayArea, defaultRunLocation: 'auto' as const });
  await openPane({ platform: { system: { getPrefs, setPrefs } } });
  expect(screen.queryByRole('switch', { name: 'Keep in the menu bar' })).toBeNull();
  cleanup();

  hasTrayArea = true;
  await openPane({ platform: { system: { getPrefs, setPrefs } } });
  await toggle('Keep in the menu bar');
  expect(setPrefs).toHaveBeenCalledWith({ keepInMenuBar: false });
  screen.getByText('Couldn’t save: Too many requests');
  expect(isOn('Keep in the menu bar')).toBe(true);
});
