import type { Session } from '@qd/contracts/session.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { QuestionHost } from '#app/askInDialog.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { SessionSlot } from '#app/slots/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { registerDeviceLinks } from './registerDeviceLinks.tsx';

beforeEach(() => initI18n({ initial: 'en' }));

const session = fakeSession({
  state: 'running',
  title: 'Spring menu',
  harness: 'claude_code',
  tool_exec_site: 'local_device',
  exec_machine_id: 'm1',
});
const machines = [
  { machine_id: 'm1', kind: 'desktop', name: 'Mac', status: 'online', device_id: 'here' },
  { machine_id: 'm2', kind: 'server', name: 'till', status: 'online', device_id: 'there' },
];

type Answers = Record<string, (params: any) => unknown>;

/** A session whose tools work on this computer, whose program answers what the test says. */
function open(
  program: Answers,
  answers: FakeSessionAppOptions['answers'] = {},
  first: Partial<Session> = {},
) {
  const { app: webApp, bodiesOf } = startFakeSessionApp({
    answers: {
      'machine.ListMachines': () => ({ machines }),
      'project.GetProject': () => ({ name: 'tea-shop' }),
      ...answers,
    },
  });
  const events = createListeners<HelperEvent>();
  const request = vi.fn(async (method: string, params?: unknown) => program[method]?.(params));
  const helper = {
    request,
    onEvent: events.add,
    status: async () => ({ state: 'started' }),
    onStatusChanged: () => () => {},
  } as unknown as HelperPort;
  const app = {
    ...webApp,
    platform: {
      ...webApp.platform,
      caps: { ...webApp.platform.caps, canRunLocal: true },
      helper,
      files: { pickFolder: async () => '/srv/tea' },
      localRun: {
        runLocationChoice: () => 'cloud' as const,
        onSessionCreated: () => {},
        thisDeviceId: async () => 'here',
      },
    },
  };
  app.stores.sessions.upsertSessions([session]);
  registerDeviceLinks(app);
  const view = (now: Session) => (
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <QuestionHost app={app} />
        <SessionSlot name="timeline.notice" session={now} />
        <SessionSlot name="session.runLocation" session={now} />
      </AppServicesProvider>
    </PlatformProvider>
  );
  const { rerender } = render(view({ ...session, ...first }));
  return {
    show: (fields: Partial<Session>) => rerender(view({ ...session, ...fields })),
    app,
    bodiesOf,
    emit: (data: object) => act(() => events.emit({ type: 'local_exec.event', data })),
    tell: (type: string) => act(() => events.emit({ type, data: {} })),
    sent: (...methods: string[]) =>
      request.mock.calls.filter(([method]) => methods.includes(method)).map(([, params]) => params),
  };
}

const press = async (name: string) => {
  const button = await screen.findByRole('button', { name });
  await act(async () => void fireEvent.click(button));
};
const hereNow = { session_id: 's1', project_id: 'p1', exec_here: true, roots: ['/srv/tea'] };

it('goes from the missing folder to the missing permission, and starts nothing by itself', async () => {
  let hasFolder = false;
  const { sent } = open({
    'local_exec.prepare': () => ({ ...hereNow, needs_folder: !hasFolder, granted: false }),
    'local_exec.set_workdir': () => {
      hasFolder = true;
    },
    'local_exec.policy': () => ({ exec_enabled: false }),
    'local_exec.status': () => ({ sessions: [] }),
  });
  await screen.findByRole('dialog', { name: 'Allow access to “tea-shop”?' });
  await press('Allow');
  await screen.findByRole('dialog', { name: 'Allow execution on this computer?' });
  expect(sent('local_exec.set_workdir')).toEqual([{ project_id: 'p1', path: '/srv/tea' }]);
  expect(sent('local_exec.start')).toEqual([]);
  await press('Got it');
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('starts the link once the user has allowed the work in the settings', async () => {
  let isAllowed = false;
  const { sent, tell } = open({
    'local_exec.prepare': () => ({ ...hereNow, granted: false }),
    'local_exec.policy': () => ({ exec_enabled: isAllowed }),
    'local_exec.status': () => ({ sessions: [] }),
  });
  await press('Got it');
  tell('devices.changed');
  await vi.waitFor(() => expect(sent('local_exec.policy')).toHaveLength(2));
  expect(sent('local_exec.start')).toEqual([]);
  isAllowed = true;
  tell('devices.changed');
  await vi.waitFor(() => expect(sent('local_exec.start')).toEqual([{ session_id: 's1' }]));
  expect(screen.queryByRole('dialog')).toBeNull();
});

const paused = { state: 'paused', pause_reason: 'helper_offline' } as const;

it.each(['running', 'idle'] as const)(
  'starts the link of a session that runs, where the user allows the work (%s at first)',
  async (state) => {
    const failures = [new Error('HELPER_EXITED: It was killed, and starts anew')];
    const program = {
      'local_exec.prepare'() {
        const failure = failures.pop();
        if (failure) throw failure;
        return { ...hereNow, granted: false };
      },
      'local_exec.policy': () => ({ exec_enabled: true }),
      'local_exec.status': () => ({ sessions: [] }),
    };
    const { sent, show } = open(program, {}, { state });
    // The agent doesn't wait for a page that takes long to load, or to draw what came.
    show(paused);
    await vi.waitFor(() => expect(sent('local_exec.start')).toEqual([{ session_id: 's1' }]));
    expect(screen.queryByRole('dialog')).toBeNull();
  },
);

it('leaves a session that was paused before to the user', async () => {
  const program = {
    'local_exec.prepare': () => ({ ...hereNow, granted: false }),
    'local_exec.policy': () => ({ exec_enabled: true }),
    'local_exec.status': () => ({ sessions: [] }),
  };
  const { sent } = open(program, {}, paused);
  // It would begin when this has loaded.
  await act(() => import('./LinkStarter.tsx'));
  await act(async () => {});
  expect(sent('local_exec.start')).toEqual([]);
});

it('brings a link back that the user had ended', async () => {
  let state = 'stopped';
  const { sent, emit } = open({
    // It lacks more than that, and nobody is asked for it.
    'local_exec.prepare': () => ({ ...hereNow, needs_folder: true, ended: true }),
    'local_exec.status': () => ({ sessions: [{ session_id: 's1', state, reason: 'revoked' }] }),
    'local_exec.reconnect': () => {
      state = 'connected';
    },
  });
  await screen.findByText('You disconnected this task from running on this computer');
  expect([sent('local_exec.start'), screen.queryByRole('dialog')]).toEqual([[], null]);
  await press('Reconnect');
  await vi.waitFor(() => expect(screen.queryByText(/^You disconnected/)).toBeNull());
  expect(sent('local_exec.reconnect')).toEqual([{ session_id: 's1' }]);

  emit({ session_id: 's1', kind: 'state', state: 'stopped', reason: 'exec_disabled' });
  screen.getByText('This computer disconnected.');
  expect(screen.queryByRole('button', { name: 'Reconnect' })).toBeNull();
});

it('shows live what this computer does, and ends only links that stand', async () => {
  const entry = { request_id: 'r1', op: 'exec', summary: 'npm ci', status: 'failed' };
  const { app, sent, emit } = open({
    'local_exec.status': () => ({
      sessions: [
        { session_id: 's1', state: 'connected', background: 1, requests: [entry] },
        { session_id: 's2', state: 'stopped' },
      ],
    }),
  });
  act(() => void app.bus.call('localrun.openExecLog', { machineId: 'm1', workspaceId: 'w1' }));
  await screen.findByText('npm ci');
  emit({ session_id: 's1', kind: 'request', entry: { ...entry, duration_ms: 1_500 } });
  await screen.findByText('Failed · 1.5 s');
  await press('Stop processes');
  await press('Disconnect');
  expect(sent('local_exec.cancel', 'local_exec.revoke')).toEqual([
    { session_id: 's1', kill_background: true },
    { session_id: 's1' },
  ]);
});

it('leaves the log when the user goes to what the machine may do', async () => {
  const { app } = open({
    'local_exec.prepare': () => ({ ...hereNow, granted: false }),
    'local_exec.reconnect': () => {
      throw new Error('LOCAL_EXEC_NOT_AUTHORIZED: ask first');
    },
    'local_exec.status': () => ({ sessions: [{ session_id: 's9', state: 'stopped' }] }),
  });
  await press('Got it');
  const pane = { id: 'machines', group: 'workspace', label: 'Machines', view: () => '' } as const;
  app.registries.settingsPanes.register(pane);
  const opened = vi.fn();
  app.bus.handle('settings.open', opened);
  act(() => void app.bus.call('localrun.openExecLog', { machineId: 'm1', sessionId: 's9' }));
  await press('Reconnect');
  await press('Open Machines & access');
  expect(opened).toHaveBeenCalledWith({ paneId: 'machines', anchor: 'm1' });
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
});

it('reads another machine’s log from the service, page after page, the newest last', async () => {
  const page = (id: string, next_cursor?: string) => ({
    items: [{ record_id: id, op: 'exec', summary: id, result: 'timeout' }],
    next_cursor,
  });
  const { app, bodiesOf, sent } = open(
    { 'local_exec.status': () => ({ sessions: [] }) },
    { 'machine.ListExecRecords': ({ cursor }) => (cursor ? page('older') : page('newer', 'c1')) },
  );
  const openLog = (machineId: string) =>
    app.bus.call('localrun.openExecLog', { machineId, workspaceId: 'w1' });
  act(() => void openLog('m2'));
  await screen.findByText('older');
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([
    'execolderTimed out',
    'execnewerTimed out',
  ]);
  expect(bodiesOf('machine.ListExecRecords')).toHaveLength(2);
  const buttons = ['Stop processes', 'Disconnect'].map((name) =>
    screen.getByRole<HTMLButtonElement>('button', { name }),
  );
  expect(buttons.every(({ disabled }) => disabled)).toBe(true);
  expect(sent('local_exec.cancel', 'local_exec.revoke')).toEqual([]);
  const error = await openLog('gone').catch(uiErrorText);
  expect(error).toBe('Device removed. Logs are unavailable');
});
