import { expect, it } from 'vitest';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

/** A session with one timer, at 08:00 UTC on a Monday. */
function openTimer(plan: object, spec: object = {}) {
  const bench = createAgentBench();
  const log = bench.addSession();
  const request = {
    scope: 'session',
    kind: 'agent',
    name: 'Release',
    source_session_id: 's1',
    timezone: 'Europe/Berlin',
    spec: { prompt: 'How far is it?', ...spec },
    ...plan,
  };
  const save = (fields: object = {}) =>
    bench.call('schedule.UpsertSchedule', { ...request, ...fields });
  const task = save();

  return {
    ...bench,
    log,
    task,
    save,
    list: () => bench.call('schedule.ListSchedules', { session_id: 's1', limit: 200 }).items,
    advance: async (ms: number) => {
      await bench.clock.advance(ms);
      await settle();
    },
    /** What the session was told of its timers, and what they posted. */
    told: () =>
      log.events.flatMap(({ payload }: any) => {
        if (payload.trigger) return [`${payload.timer.name}: ${payload.text}`];
        const { action, reason } = payload.timer_event ?? {};
        return action ? [[action, reason].filter(Boolean).join(' ')] : [];
      }),
  };
}

it('a timer with a delay posts its prompt once and is then off', async () => {
  const { task, advance, told, list } = openTimer({ delay_seconds: 600 });
  expect(task).toMatchObject({ enabled: true, next_run_at: '2026-03-02T08:10:00.000Z' });
  await advance(9 * MINUTE_MS);
  expect(told()).toEqual(['created']);
  await advance(30 * MINUTE_MS);
  expect(told()).toEqual(['created', 'Release: How far is it?']);
  expect(list()).toMatchObject([
    { enabled: false, last_run: { status: 'succeeded', reason: 'delivered' } },
  ]);
});

it.each([
  { on_busy: 'skip', told: ['created', 'skipped session_busy'], queued: 0 },
  { on_busy: 'queue', told: ['created'], queued: 1 },
])('finds its session busy and takes the policy "$on_busy"', async ({ on_busy, told, queued }) => {
  const timer = openTimer({ cron: '30 9 * * *' }, { on_busy });
  timer.call('session.SendMessage', { session_id: 's1', clientMsgId: 'm1', text: '#permission' });
  await timer.advance(31 * MINUTE_MS);
  expect(timer.told()).toEqual(told);
  expect(timer.call('session.ListQueuedMessages', { session_id: 's1' }).items).toHaveLength(queued);
});

it('a repeating timer warns a day before it expires, can be renewed, and is turned off in the end', async () => {
  const { task, save, advance, told, list } = openTimer({ cron: '0 12 1 1 *' });
  expect(task.expires_at).toBe('2026-03-09T08:00:00.000Z');
  await advance(6.5 * DAY_MS);
  expect(told()).toEqual(['created', 'expiring']);
  expect(save({ task_id: task.task_id, renew: true }).expires_at).toBe('2026-03-16T08:00:00.000Z');
  await advance(8 * DAY_MS);
  expect(told()).toEqual(['created', 'expiring', 'renewed', 'expiring', 'expired']);
  expect(list()).toMatchObject([{ enabled: false }]);
});

it('can be run at once, turned off and on, and deleted', async () => {
  const { call, task, told, list } = openTimer({ cron: '0 12 * * *' });
  const { task_id } = task;
  expect(call('schedule.RunNow', { task_id })).toMatchObject({
    run_id: expect.any(String),
    status: 'succeeded',
    session_id: 's1',
  });
  await settle();
  expect(call('schedule.Toggle', { task_id, enabled: false }).next_run_at).toBeUndefined();
  expect(call('schedule.Toggle', { task_id, enabled: true }).next_run_at).toBe(task.next_run_at);
  call('schedule.DeleteSchedule', { task_id });
  expect(list()).toEqual([]);
  expect(told()).toEqual([
    'created',
    'Release: How far is it?',
    'cancelled user',
    'updated',
    'deleted',
  ]);
});

it.each([
  { why: 'runs too often', plan: { cron: '*/4 * * * *' } },
  { why: 'is no rule', plan: { cron: '0 25 * * *' } },
  { why: 'lies too far ahead', plan: { delay_seconds: 8 * 24 * 3600 } },
  { why: 'names no zone', plan: { cron: '0 9 * * *', timezone: 'Mars/Olympus' } },
  { why: 'says nothing', plan: { cron: '0 9 * * *', spec: { prompt: '' } } },
])('refuses a timer that $why', ({ plan }) => {
  expect(() => openTimer(plan)).toThrow(expect.objectContaining({ code: 'INVALID_ARGUMENT' }));
});
