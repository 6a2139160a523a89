import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import type { StatusRow } from '@qd/core/timeline/rows.ts';
import { act, render, screen, waitFor } from '@testing-library/react';
import { useRef, useState } from 'react';
import { beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SessionTimersEntry } from './SessionTimersEntry.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

const HOUR_MS = 60 * 60_000;
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString();
const timer = (task_id: string, fields: Partial<ScheduleTask> = {}): ScheduleTask => ({
  ...{ task_id, name: task_id, scope: 'session', source_session_id: 's1', kind: 'agent' },
  ...{ cron: '0 * * * *', timezone: 'UTC', enabled: true, expires_at: inHours(100) },
  spec: { prompt: 'How far is it?' },
  ...fields,
});

interface ChatFacts {
  tasks?: ScheduleTask[];
  answers?: Record<string, (body: any) => unknown>;
}

/** A chat whose menu, a button here, opens the timers. */
function openChat({ tasks = [], answers }: ChatFacts) {
  const service = { tasks };
  const { app, bodiesOf, emitStatus } = startFakeSessionApp({
    answers: { 'schedule.ListSchedules': () => ({ items: service.tasks }), ...answers },
  });
  function Header() {
    const menu = useRef<HTMLButtonElement>(null);
    const [open, setOpen] = useState(false);
    return (
      <>
        <SessionTimersEntry sessionId="s1" open={open} setOpen={setOpen} fallbackFocus={menu} />
        <button ref={menu} onClick={() => setOpen(true)}>
          Menu
        </button>
      </>
    );
  }
  render(
    <AppServicesProvider value={app}>
      <Header />
    </AppServicesProvider>,
  );
  return { app, service, bodiesOf, emitStatus };
}
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));
const popover = () => screen.queryByRole('dialog', { name: 'Session timers' });
const focused = () => document.activeElement?.textContent;

it('makes the first timer, says what is wrong with one, and keeps what was typed', async () => {
  const { service, bodiesOf } = openChat({
    answers: {
      'schedule.UpsertSchedule'(body) {
        if (bodiesOf('schedule.UpsertSchedule').length === 1) throw new NetworkError();
        service.tasks = [timer('new', body)];
        return service.tasks[0];
      },
    },
  });
  expect(screen.queryByRole('button', { name: /Session timers/ })).toBeNull();
  await press('Menu');
  await screen.findByText('No timers in this session yet');
  await press('New timer');
  await press('Create');
  await screen.findByText('New timer failed: Enter a prompt');

  await userEvent.fill(screen.getByLabelText('Prompt'), 'Is it out?');
  await userEvent.fill(screen.getByLabelText('Minutes until it runs'), '');
  await press('Create');
  await screen.findByText('New timer failed: Minutes must be a whole number from 1 to 10080');
  await userEvent.fill(screen.getByLabelText('Minutes until it runs'), '5');
  await press('Create');
  await waitFor(() => expect(bodiesOf('schedule.UpsertSchedule')).toHaveLength(1));
  await press('Create');
  await screen.findByText('Timer created');
  expect(bodiesOf('schedule.UpsertSchedule')[1]).toMatchObject({
    ...{ scope: 'session', source_session_id: 's1', name: 'Is it out?', delay_seconds: 300 },
  });
  await waitFor(() => expect(focused()).toBe('New timer'));

  // What was typed is still there after a click elsewhere.
  await press('New timer');
  await userEvent.keyboard('Ask again');
  await userEvent.keyboard('{Escape}');
  expect(popover()).toBeNull();
  await press('Menu');
  expect(screen.getByLabelText<HTMLTextAreaElement>('Prompt').value).toBe('Ask again');
  await press('Cancel');

  // Escape closes one thing at a time.
  await press('New timer');
  await userEvent.keyboard('{Escape}');
  await waitFor(() => expect(focused()).toBe('New timer'));
  await userEvent.keyboard('{Escape}');
  expect(popover()).toBeNull();
  await waitFor(() => expect(focused()).toBe('Menu'));
});

it('tells the state of each timer and offers what fits it', async () => {
  openChat({
    tasks: [
      timer('soon', { expires_at: inHours(23) }),
      timer('later', { expires_at: inHours(25) }),
      timer('once', { cron: undefined, run_once_at: inHours(1), expires_at: inHours(-1) }),
      timer('over', { enabled: false, expires_at: inHours(-1) }),
      timer('off', { enabled: false }),
    ],
  });
  await userEvent.click(await screen.findByRole('button', { name: 'Session timers: 3 on' }));
  const told = screen.getAllByRole('listitem').map((item) => {
    const buttons = [...item.querySelectorAll('button')].map(
      ({ textContent, ariaDisabled }) => textContent + (ariaDisabled ? '!' : ''),
    );
    return [item.firstElementChild?.textContent, buttons.join(' ')];
  });
  expect(told).toEqual([
    ['soonExpiring soon', 'Run now Turn off Renew Delete'],
    ['later', 'Run now Turn off Renew Delete'],
    ['once', 'Run now Turn off Delete'],
    ['overExpired', 'Run now! Turn on Renew Delete'],
    ['offOff', 'Run now! Turn on Renew Delete'],
  ]);
});

it('does one thing at a time, and stays when the last timer goes', async () => {
  let finish = () => {};
  const { service, bodiesOf } = openChat({
    tasks: [timer('over', { enabled: false, expires_at: inHours(-1) })],
    answers: {
      'schedule.DeleteSchedule': () =>
        new Promise<void>((resolve) => {
          finish = () => {
            service.tasks = [];
            resolve();
          };
        }),
    },
  });
  await userEvent.click(await screen.findByRole('button', { name: 'Session timers' }));
  await press('Turn on');
  await screen.findByText('Expired. Renew it before turning it on');
  expect(bodiesOf('schedule.Toggle')).toEqual([]);

  await press('Delete');
  for (const name of ['Renew', 'Delete', 'New timer']) {
    const button = screen.getByRole('button', { name });
    expect(button.ariaDisabled).toBe('true');
    act(() => button.click());
  }
  act(() => finish());
  await screen.findByText('No timers in this session yet');
  await waitFor(() => expect(popover()?.contains(document.activeElement)).toBe(true));
  expect([bodiesOf('schedule.DeleteSchedule'), bodiesOf('schedule.UpsertSchedule')]).toEqual([
    [{ task_id: 'over' }],
    [],
  ]);
  await press('Close');
  await waitFor(() => expect(focused()).toBe('Menu'));
});

it('loads again when the chat tells of a timer, and makes room for a dialog', async () => {
  const { app, service } = openChat({});
  await press('Menu');
  await screen.findByText('No timers in this session yet');
  service.tasks = [timer('Release')];
  const told: StatusRow = {
    ...{ key: 'r', kind: 'status', turnId: '1', variant: 'notice', text: '' },
    timer: { taskId: 'Release', action: 'created' },
  };
  act(() => setSessionRows(app.stores.rows, 's1', [told]));
  await screen.findByText('Release');
  // The message above was changed, which takes the first note away.
  service.tasks = [timer('Rollback')];
  act(() => setSessionRows(app.stores.rows, 's1', [{ ...told, key: 's' }]));
  await screen.findByText('Rollback');

  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.append(document.createElement('button'));
  act(() => dialog.showModal());
  expect(popover()).toBeNull();
  dialog.remove();
});

it('shows the timers of a chat that was opened without a network once there is one', async () => {
  let isOffline = true;
  const { emitStatus } = openChat({
    answers: {
      'schedule.ListSchedules'() {
        if (isOffline) throw new NetworkError();
        return { items: [timer('Release')] };
      },
    },
  });
  await act(async () => emitStatus('reconnecting'));
  isOffline = false;
  await act(async () => emitStatus('open'));
  await screen.findByRole('button', { name: /timer/i });
});
