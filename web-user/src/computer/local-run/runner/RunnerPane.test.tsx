/*
 * Tests the whole settings pane, with fakes for the helper, the local-run port and the service.
 * `open` renders it with the service answers a test gives, and with a helper that answers requests
 * with `items` until the test changes that. It returns the mocks, so that a test can alter the
 * next scan or check where a button leads.
 */
import { ApiError } from '@qd/core/api/errors.ts';
import type { HelperPort, LocalRunPort } from '@qd/core/platform/localRun.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { RunnerPane } from './RunnerPane.tsx';

beforeEach(() => initI18n({ initial: 'en' }));

/**
 * One item each that is ready, missing and too old. Only the last has an `installUrl`, so there is
 * just one Update button to find.
 */
const items = [
  { kind: 'claude_code', status: 'ok', version: '2.1.0', hostable: true },
  { kind: 'codex', status: 'none', version: null },
  { kind: 'pi', status: 'old', version: '0.3', minVersion: '0.9', installUrl: 'https://pi.test' },
];

function open(answers: FakeSessionAppOptions['answers'], localRun?: Partial<LocalRunPort>) {
  const { app: webApp } = startFakeSessionApp({ answers });
  const request = vi.fn<HelperPort['request']>(async () => ({ items }));
  const openExternal = vi.fn();
  const helper = { request } as unknown as HelperPort;
  // Tests that pass no `localRun` leave the port undefined, and the pane then has no row for the
  // default location.
  const platform = { ...webApp.platform, helper, openExternal, localRun: localRun as LocalRunPort };
  const env = {
    call: webApp.api.call,
    me: { user: { user_id: 'u1' }, workspace: { workspace_id: 'w1', region: 'us-west-1' } },
    go: vi.fn(),
  } as unknown as SettingsEnv;
  render(
    <AppServicesProvider value={{ ...webApp, platform }}>
      <SettingsEnvProvider value={env}>
        <ToastProvider>
          <RunnerPane />
        </ToastProvider>
      </SettingsEnvProvider>
    </AppServicesProvider>,
  );
  return { request, openExternal, go: env.go };
}

/**
 * The code matters here: `NOT_FOUND` from the environment call means that there is no server,
 * while the plain error in the last case below means that the load failed.
 */
const notFound = () => {
  throw new ApiError('NOT_FOUND', 'None', 404);
};

it('shows the agents of this computer, and counts them after a scan', async () => {
  const { request, openExternal } = open({});
  await screen.findByText('2.1.0');
  screen.getByText('Not installed');
  screen.getByText('0.3 · Needs 0.9 or later');
  fireEvent.click(screen.getByRole('button', { name: 'Update' }));
  expect(openExternal).toHaveBeenCalledWith('https://pi.test');

  // Two items are left, but the second has the status `none` and isn't counted, so the toast says
  // 1 and uses the singular.
  request.mockResolvedValue({ items: items.slice(0, 2) });
  fireEvent.click(screen.getByRole('button', { name: 'Rescan' }));
  await screen.findByText('Found 1 harness');
  // A failed scan also replaces the list from before, which is why the row about the local service
  // appears along with the toast.
  request.mockRejectedValue(new Error('gone'));
  fireEvent.click(screen.getByRole('button', { name: 'Rescan' }));
  await screen.findByText('Scan failed. Try again later');
  screen.getByText('The local service isn’t ready. Click Rescan later');
});

it('takes a default back that can’t be saved', async () => {
  open(
    {},
    {
      getDefaultRunLocation: async () => 'auto',
      setDefaultRunLocation: async () => {
        throw new Error('Disk full');
      },
    },
  );
  // Has to wait, because the row isn't there until the stored value has loaded.
  const select = await screen.findByRole('button', { name: /^Default run location/ });
  fireEvent.click(select);
  fireEvent.click(await screen.findByRole('option', { name: 'Always cloud server' }));
  await screen.findByText('Not saved: Disk full');
  // The select had already switched to the cloud server when saving failed, so this shows that it
  // was set back.
  expect(select.textContent).toBe('Auto (this computer first)');
});

// The cases are no server and no plan, a plan without a server, and a load that fails. In the
// second the region can only come from the workspace in `open`, as there is no environment to give
// it.
it.each<{ says: string; button: string; answers: FakeSessionAppOptions['answers'] }>([
  {
    says: 'None yet',
    button: 'Upgrade',
    answers: { 'lifecycle.GetEnvironment': notFound, 'billing.GetSubscription': notFound },
  },
  {
    says: 'US West · Silicon Valley',
    button: 'Manage',
    answers: {
      'lifecycle.GetEnvironment': notFound,
      'billing.GetSubscription': () => ({ subscription: {}, plan: { name: 'Plus' } }),
    },
  },
  {
    says: 'Couldn’t load cloud server info',
    button: 'Manage',
    answers: {
      'lifecycle.GetEnvironment': () => {
        throw new Error('down');
      },
    },
  },
])('says "$says" of the cloud server, and leads to its page', async ({ answers, says, button }) => {
  const { go } = open(answers);
  await screen.findByText(says);
  fireEvent.click(screen.getByRole('button', { name: button }));
  expect(go).toHaveBeenCalledWith('/computer');
});
