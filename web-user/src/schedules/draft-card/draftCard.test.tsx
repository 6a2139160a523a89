import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { ScheduleRow } from '@qd/core/timeline/rows.ts';
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { SCHEDULE_ROW_RENDERERS } from './index.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const { schedule: Row } = SCHEDULE_ROW_RENDERERS;
const DAY_MS = 24 * 60 * 60_000;
const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString();
const projects = { data: [{ project_id: 'p1', name: 'Shop' }] };

let drawn = 0;
/** A draft in a chat. What is known of a task outlives its card, so that each has a task of its own. */
function drawDraft(options: {
  row?: Partial<ScheduleRow>;
  draft?: Partial<ScheduleRow['draft']>;
  answers?: (task: ScheduleTask) => Record<string, (body: any) => unknown>;
}) {
  drawn += 1;
  const task: ScheduleTask = {
    ...{ task_id: `t${drawn}`, project_id: 'p1', name: 'Report', kind: 'agent', enabled: false },
    ...{ status: 'pending_confirm', cron: '0 9 * * 1', timezone: 'UTC' },
    spec: { prompt: 'Count everything', notify_on: ['failed'] },
  };
  const { task_id, project_id, name, kind, cron, timezone } = task;
  const draft = { task_id, project_id, name, kind, cron, timezone, prompt_preview: 'Count…' };
  const row: ScheduleRow = {
    ...{ key: 'r', kind: 'schedule', turnId: '1', revision: 0 },
    ...options.row,
    draft: { ...draft, ...options.draft },
  };
  const { app, bodiesOf } = startFakeSessionApp({
    answers: { 'schedule.ListSchedules': () => ({ items: [task] }), ...options.answers?.(task) },
  });
  const page = (shown: ScheduleRow) => (
    <SidebarStage app={app} shell={{ projects } as object}>
      <Row row={shown} />
    </SidebarStage>
  );
  const { container, rerender } = render(page(row));
  return {
    ...{ task, bodiesOf },
    text: () => container.textContent,
    update: () => rerender(page({ ...row, revision: 1 })),
  };
}
const button = (name: string) => screen.findByRole('button', { name });

it('shows what the agent wrote until the task is there, then all of it', async () => {
  let answer = () => {};
  const { text } = drawDraft({
    answers: (task) => ({
      'schedule.ListSchedules': () =>
        new Promise((resolve) => {
          answer = () => resolve({ items: [task] });
        }),
    }),
  });
  expect(text()).toBe('ReportEvery Mon 09:00 (UTC)InstructionsCount…ProjectShopNot nowEditCreate');
  expect((await button('Edit')).ariaDisabled).toBe('true');
  await act(async () => answer());
  expect(text()).toBe(
    'ReportEvery Mon 09:00 (UTC)InstructionsCount everythingProjectShopModelDefault model' +
      'NotificationsImportant updatesNot nowEditCreate',
  );
});

it.each<{ what: string; fields: Partial<ScheduleTask>; line: string }>([
  {
    what: 'paused',
    fields: { cron: '0 9 * * 1' },
    line: 'Scheduled · paused',
  },
  {
    what: 'without a next run',
    fields: { enabled: true },
    line: 'Scheduled · Every Mon 09:00 (UTC)',
  },
  {
    what: 'over',
    fields: { cron: undefined, run_once_at: '2026-01-05T09:00:00Z' },
    line: 'Scheduled · Once · Jan 5 09:00 (UTC)',
  },
])('says of a created task that it is $what', async ({ fields, line }) => {
  const { text } = drawDraft({
    answers: (task) => ({
      'schedule.ListSchedules': () => ({ items: [{ ...task, status: 'active', ...fields }] }),
    }),
  });
  await waitFor(() => expect(text()).toBe(`Report${line}View in Scheduled`));
});

it.each([
  { expires_at: inDays(1), line: 'Cancelled — nothing was scheduled' },
  { expires_at: inDays(-1), line: 'The schedule draft expired — nothing was scheduled' },
])('says that nothing came of it: $line', async ({ expires_at, line }) => {
  const { text } = drawDraft({
    draft: { expires_at },
    answers: () => ({ 'schedule.ListSchedules': () => ({ items: [] }) }),
  });
  await waitFor(() => expect(text()).toBe(line));
});

it('finds a draft behind hundreds of tasks', async () => {
  const { bodiesOf } = drawDraft({
    answers: (task) => ({
      'schedule.ListSchedules': ({ cursor }) =>
        cursor ? { items: [task] } : { items: [], page: { next_cursor: '200' } },
    }),
  });
  expect((await button('Edit')).ariaDisabled).toBe(null);
  expect(bodiesOf('schedule.ListSchedules')).toHaveLength(2);
});

it('stays created when an older look at the task answers late', async () => {
  const answers: (() => void)[] = [];
  const { text, update } = drawDraft({
    answers: (task) => ({
      'schedule.ListSchedules': () =>
        new Promise((resolve) => answers.push(() => resolve({ items: [task] }))),
      'schedule.ConfirmDraft': () => ({ ...task, status: 'active', enabled: true }),
    }),
  });
  update();
  await userEvent.click(await button('Create'));
  const created = 'ReportScheduled · Every Mon 09:00 (UTC)View in Scheduled';
  await waitFor(() => expect(text()).toBe(created));
  // The keys pressed next mean nothing.
  expect(document.activeElement?.ariaLabel).toBe('Scheduled task created');
  await act(async () => answers.forEach((answer) => answer()));
  expect(text()).toBe(created);
});

it('says why it couldn’t be created, and looks what has become of it', async () => {
  let isGone = false;
  const { text } = drawDraft({
    answers: (task) => ({
      'schedule.ListSchedules': () => ({ items: isGone ? [] : [task] }),
      'schedule.ConfirmDraft'() {
        throw new ApiError('PLAN_REQUIRED', 'No plan', 402, undefined);
      },
      'schedule.DiscardDraft'() {
        isGone = true;
        throw new ApiError('NOT_FOUND', 'Not there', 404, undefined);
      },
    }),
  });
  await userEvent.click(await button('Create'));
  expect((await screen.findByRole('alert')).textContent).toBe('No plan');
  await userEvent.click(await button('Not now'));
  await waitFor(() => expect(text()).toBe('Cancelled — nothing was scheduled'));
});
