/*
 * Draws schedule drafts in their possible outcomes, then one timers popover for each loading state
 * of its list. Most tasks are spreads of `report`, so a field changed there reaches them too.
 * TASKS serves twice: its entries become rows, and the API call returns them as the list of
 * schedules, so a row and its task share an id. Every other API call, and each timer action, waits
 * 1.5 seconds and then reports a network error. The constants below the component are read only
 * once it renders.
 */
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import type { ScheduleRow } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { SCHEDULE_ROW_RENDERERS } from '#schedules/draft-card/index.ts';
import { SessionTimersPopover } from '#schedules/timers/SessionTimersPopover.tsx';
import type { SessionTimers } from '#schedules/timers/useSessionTimers.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';

/**
 * The capital letter matters: JSX would take a lowercase name for an HTML element.
 */
const { schedule: DraftRow } = SCHEDULE_ROW_RENDERERS;

/** What agents propose to run by itself, with what becomes of it, and the timers of a chat. */
export default function ChatSchedules() {
  const [app] = useState(createApp);
  return (
    <SidebarStage app={app} shell={shell}>
      <div style={{ paddingLeft: 'var(--w-gutter)' }}>
        {ROWS.map((row) => (
          <DraftRow key={row.key} row={row} />
        ))}
      </div>
      {Object.entries(LISTS).map(([name, list]) => (
        <div key={name} style={{ width: 360, background: 'var(--tvc-raised)' }}>
          <SessionTimersPopover timers={{ ...timers, sessionId: name, list }} onClose={() => {}} />
        </div>
      ))}
    </SidebarStage>
  );
}

const HOUR_MS = 60 * 60_000;
/**
 * Negative hours give a past time: inHours(-20) is 20 hours ago. The constants call it while the
 * module loads, so their times do not move on while the page is open.
 */
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString();

/**
 * The cron line means Fridays at 18:30 in the given timezone. The next run is simply 50 hours from
 * load and is not derived from it.
 */
const report: ScheduleTask = {
  ...{ task_id: 'report', project_id: 'p1', name: 'Weekly stock report', kind: 'agent' },
  ...{ status: 'pending_confirm', enabled: false, cron: '30 18 * * 5', timezone: 'Asia/Shanghai' },
  next_run_at: inHours(50),
  spec: {
    prompt: 'Count what was sold this week and list every tea with less than 2 kg left.',
    notify_on: ['completed', 'failed'],
  },
};
/**
 * 'paused' differs from 'created' only in the inherited `enabled: false`. The script's folder
 * argument repeats 14 characters 12 times, 168 in all, to show a long command.
 */
const TASKS: readonly ScheduleTask[] = [
  report,
  {
    ...{ ...report, task_id: 'script', name: 'Nightly backup', kind: 'script', timezone: 'UTC' },
    spec: { argv: ['node', 'tools/backup.js', `--folders=${'photos/spring/'.repeat(12)}`] },
  },
  { ...report, task_id: 'created', status: 'active', enabled: true },
  { ...report, task_id: 'paused', status: 'active' },
  { ...report, task_id: 'over', status: 'active', cron: undefined, run_once_at: inHours(-20) },
];

/**
 * The last three ids are not in TASKS, so the list call knows nothing of them; their rows carry
 * just what the draft or `deleted` holds.
 */
const ROWS: readonly ScheduleRow[] = [
  ...TASKS.map(({ task_id, name, kind, cron, timezone }) =>
    rowOf({ draft: { ...{ task_id, name, kind, cron, timezone }, project_id: 'p1' } }),
  ),
  rowOf({ draft: { task_id: 'deleted', name: report.name }, deleted: {} }),
  rowOf({ draft: { task_id: 'cancelled' } }),
  rowOf({ draft: { task_id: 'expired', expires_at: inHours(-1) } }),
];

/**
 * The task id doubles as the React key, so ids must differ across ROWS.
 */
function rowOf(fields: Pick<ScheduleRow, 'draft' | 'deleted'>): ScheduleRow {
  return { key: fields.draft.task_id, kind: 'schedule', turnId: '1', revision: 0, ...fields };
}

/**
 * The second spread has to come last: its undefined status clears the 'pending_confirm' taken over
 * from `report`.
 */
const timer: ScheduleTask = {
  ...{ ...report, task_id: 'release', name: 'Check the release', scope: 'session' },
  ...{ status: undefined, enabled: true, cron: '*/30 * * * *', expires_at: inHours(100) },
};
const loaded = { data: [], error: undefined, loading: false, reload: wait };
/**
 * Each name also becomes the popover's session id. 'off' and 'over' are both disabled, and only
 * the expiry, ahead or 5 hours past, tells them apart.
 */
const LISTS: Readonly<Record<string, SessionTimers['list']>> = {
  all: {
    ...loaded,
    data: [
      timer,
      { ...timer, task_id: 'soon', expires_at: inHours(5) },
      { ...timer, task_id: 'off', enabled: false },
      { ...timer, task_id: 'over', enabled: false, expires_at: inHours(-5) },
      { ...timer, task_id: 'once', cron: undefined, run_once_at: inHours(1) },
    ],
  },
  none: loaded,
  loading: { ...loaded, data: undefined, loading: true },
  failed: { ...loaded, data: undefined, error: new NetworkError() },
};

async function wait(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 1500));
}
/**
 * Resolves with `ok: false` where the API call below throws: timer actions report failure as a
 * value.
 */
const fail = async () => {
  await wait();
  return { ok: false, text: new NetworkError().message };
};
const timers = { run: fail, toggle: fail, renew: fail, remove: fail, create: fail };

const shell = { projects: { data: [{ project_id: 'p1', name: 'stock-api' }] } } as object;

/** Nothing can be created here: the buttons show how that looks. */
function createApp(): AppServices {
  async function call(operation: string): Promise<unknown> {
    if (operation === 'schedule.ListSchedules') return { items: TASKS };
    await wait();
    throw new NetworkError();
  }
  // Made once outside `socket`, so each call to it hands out the same connection.
  const realtime = fakeRealtime();
  const services = { call, socket: () => realtime } as unknown as Services;
  return createAppServices(services, fakePlatform());
}
