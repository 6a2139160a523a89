/*
 * Tests the two kinds of schedules: tasks that run for a project and timers that post into one
 * session. Each test opens a bench of its own with openProject or openTimer, saves a plan, moves
 * the bench's clock and then reads the runs, news or events that came of it. Scripts are real
 * processes that the clock doesn't move, so tests that depend on their outcome wait in real time.
 * Project tests share one folder on disk, which is why the file that scripts may leave there is
 * removed after each test.
 */
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { notifications } from '../notifications.ts';
import { SAMPLE_USER, workspaceOf } from '../people.ts';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';
import { environments, subscriptions } from './workspace.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/**
 * Resolved to its real path, because a script prints its working directory that way and the
 * temporary folder may be a symbolic link.
 */
const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'tasks-')));
const benches: { close: () => void }[] = [];
// Taking the benches out of the list while closing them keeps the next test from closing them
// again.
afterEach(() => {
  for (const bench of benches.splice(0)) bench.close();
});
// One test expects this file to be missing and another waits for it to appear, so a leftover would
// mislead both.
afterEach(() => rmSync(path.join(folder, 'made'), { force: true }));

/** A user with a plan, a server and a project, at 08:00 UTC on a Monday. */
function openProject({ pace = 0 } = {}) {
  const bench = createAgentBench({ pace });
  benches.push(bench);
  const { state, call } = bench;
  const { workspace_id } = workspaceOf(state, SAMPLE_USER)!;
  environments(state).set(workspace_id, { state: 'running' });
  subscriptions(state).set(workspace_id, {
    plus: { state: 'active', runnable: true },
  } as never);
  // Put straight into the state with a folder that exists, so that no project has to be created
  // first.
  state.projects.set('p1', {
    ...{ project_id: 'p1', workspace_id, localDir: folder, name: 'Shop', state: 'ready' },
    sources: [],
  });

  return {
    ...bench,
    workspace_id,
    // The defaults make a valid task that runs daily at 10:00 in Berlin. The spec is merged on its
    // own, so a test can change the prompt and keep the rest. Passing cron as undefined takes the
    // default plan away.
    save: (fields: object = {}, spec: object = {}) =>
      call('schedule.UpsertSchedule', {
        ...{ project_id: 'p1', name: 'Prices', kind: 'agent', timezone: 'Europe/Berlin' },
        ...{ cron: '0 10 * * *', enabled: true },
        ...fields,
        spec: { prompt: '#markdown', notify_on: ['completed', 'failed'], ...spec },
      }),
    // Moving the clock sets runs off; settling then lets their asynchronous follow-up finish
    // before the test looks.
    advance: async (ms: number) => {
      await bench.clock.advance(ms);
      await settle();
    },
    runs: (task_id: string): any[] => call('schedule.ListRuns', { task_id }).items,
    list: (): any[] => call('schedule.ListSchedules', { project_id: 'p1', limit: 200 }).items,
    told: () => [...notifications(state).values()].map(({ kind, ref }) => `${kind} ${ref}`),
  };
}

it('runs each morning in a chat of its own, and tells of it as the task’s news alone', async () => {
  const { save, advance, runs, list, told, state } = openProject();
  const { task_id, next_run_at } = save();
  // Berlin is one hour ahead of UTC in early March, so 10:00 there is 09:00 UTC, an hour after the
  // bench starts.
  expect(next_run_at).toBe('2026-03-02T09:00:00.000Z');
  // Goes from Monday 08:00 to Wednesday 08:00 UTC and so passes the runs of Monday and Tuesday.
  // Wednesday's is still an hour away.
  await advance(2 * DAY_MS);

  // Runs are listed with the newest first.
  const [second, first] = runs(task_id);
  expect([first.status, second.status]).toEqual(['succeeded', 'succeeded']);
  expect(first.session_id).not.toBe(second.session_id);
  expect(state.sessions.get(second.session_id)?.session).toMatchObject({
    title: 'Prices',
    project_id: 'p1',
  });
  expect(list()).toMatchObject([{ last_run: second, next_run_at: '2026-03-04T09:00:00.000Z' }]);
  const news = `schedule_completed schedule:${task_id}`;
  // Exactly two pieces of news for two runs: the chats that the runs opened must not announce
  // their own end as well.
  expect(told()).toEqual([news, news]);
});

it('goes on in one chat when the task wants that', async () => {
  const { save, advance, runs } = openProject();
  const { task_id } = save({}, { session_mode: 'continue' });
  await advance(2 * DAY_MS);
  const [second, first] = runs(task_id);
  expect(second.session_id).toBe(first.session_id);
});

it('runs a one-time task once, which is then over', async () => {
  const { save, advance, runs, list } = openProject();
  // The default cron has to go, since a task with two plans is refused.
  const { task_id } = save({ cron: undefined, run_once_at: '2026-03-02T12:00:00.000Z' });
  // Far past the one run, so that a second one would show up.
  await advance(3 * DAY_MS);
  expect(runs(task_id)).toHaveLength(1);
  expect(list()).toMatchObject([{ enabled: false, next_run_at: undefined }]);
});

it('runs a script in the project’s folder, without a shell, and shows its output', async () => {
  const { save, call, runs, state } = openProject();
  // After -e, Node puts the first extra argument at argv[1], so the script prints its folder and
  // the text it was given.
  const code = 'console.log(process.cwd(), process.argv[1])';
  // A shell would run both touch commands in this argument. Without one it stays plain text and
  // reaches the script unchanged.
  const argv = [process.execPath, '-e', code, '$(touch made); touch made'];
  const { task_id } = save({ kind: 'script' }, { argv });
  const { session_id } = call('schedule.RunNow', { task_id });
  await vi.waitFor(() => expect(runs(task_id)[0].status).toBe('succeeded'));

  const outputs = state.sessions
    .get(session_id)!
    .events.flatMap(({ payload }: any) => payload.output ?? []);
  expect(outputs).toEqual([`${folder} ${argv[3]}\n`]);
  expect(existsSync(path.join(folder, 'made'))).toBe(false);
});

it('ends a script, and what it has started, with its turn', async () => {
  const { save, call, runs, state } = openProject();
  // The script starts a process of its own, leaves that one's pid in a file and then keeps
  // running, so nothing ends unless the turn ends it.
  const code = `const { pid } = require('child_process').spawn('sleep', ['60']);
    require('fs').writeFileSync('made', String(pid)); setInterval(() => {}, 1000);`;
  const { task_id } = save({ kind: 'script' }, { argv: [process.execPath, '-e', code] });
  const { session_id } = call('schedule.RunNow', { task_id });
  // Tried again while the file is missing, as reading it throws, and while it is still empty
  // between its creation and the write.
  const pid = await vi.waitFor(() => {
    const text = readFileSync(path.join(folder, 'made'), 'utf8');
    expect(text).not.toBe('');
    return Number(text);
  });
  call('session.StopTurn', { session_id });
  // The run must count as cancelled as soon as the call returns, before the processes are gone.
  expect(runs(task_id)[0].status).toBe('cancelled');
  // Signal 0 kills nothing and only asks whether the process exists. ESRCH means that the script's
  // own child is gone too, not just the script.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
  expect(state.sessions.get(session_id)?.session.state).toBe('idle');
});

it('pauses a task that failed three times in a row', async () => {
  const { save, call, advance, runs, list, told } = openProject();
  const { task_id } = save({ kind: 'script' }, { argv: ['no-such-program'] });
  for (let day = 1; day <= 3; day += 1) {
    await advance(DAY_MS);
    // The failure to start comes in real time, so each day's run must have failed before the clock
    // moves on, or the next one could find it still running.
    await vi.waitFor(() => expect(runs(task_id).filter(isFailed)).toHaveLength(day));
  }
  // The third failure turns the task off and is told as a pause instead of one more failure.
  expect(list()).toMatchObject([{ enabled: false, consecutive_failures: 3 }]);
  expect(told().map((news) => news.split(' ')[0])).toEqual([
    'schedule_failed',
    'schedule_failed',
    'schedule_paused',
  ]);
  // Turning the task on again clears the count, so the next failure is the first of a new row.
  expect(call('schedule.Toggle', { task_id, enabled: true })).toMatchObject({
    enabled: true,
    consecutive_failures: 0,
  });
});

const isFailed = ({ status }: { status: string }) => status === 'failed';

it('skips a run while the last one still goes on, and gives up in the end', async () => {
  const { save, advance, runs } = openProject();
  // The timeout follows the bench's clock while sleep follows the real one, so the program is
  // still asleep when its 120 seconds are up.
  const spec = { argv: ['sleep', '60'], timeout_seconds: 120 };
  const { task_id } = save({ kind: 'script', cron: '* * * * *' }, spec);
  // The first run starts at 08:01. At 08:02 it still goes on, so the second is recorded as
  // skipped.
  await advance(2 * MINUTE_MS);
  expect(runs(task_id).map(({ status, reason }) => [status, reason])).toEqual([
    ['skipped', 'already_running'],
    ['running', undefined],
  ]);
  // At 08:03 the first run has had its 120 seconds. It is the oldest and therefore the last in the
  // list.
  await advance(MINUTE_MS);
  expect(runs(task_id).at(-1)).toMatchObject({ status: 'failed', reason: 'timeout' });
});

it('denies what nobody allows for a quarter of an hour', async () => {
  const { save, advance, runs } = openProject();
  const { task_id } = save({}, { prompt: '#permission' });
  // The run starts at 09:00, one hour in, so its question has now waited 14 minutes. Two more take
  // it past the quarter of an hour.
  await advance(HOUR_MS + 14 * MINUTE_MS);
  expect(runs(task_id)[0].status).toBe('running');
  await advance(2 * MINUTE_MS);
  // The denial lets the turn finish, so the run succeeds and the reason alone tells what happened.
  expect(runs(task_id)[0]).toMatchObject({ status: 'succeeded', reason: 'approval_timeout' });
});

it('skips a run that has no server or plan, and refuses one that the user asks for', async () => {
  const { save, call, advance, runs, state, workspace_id } = openProject();
  const { task_id } = save();
  // The server exists but isn't running, which is enough to skip Monday's run.
  environments(state).set(workspace_id, { state: 'retained' });
  await advance(DAY_MS);
  expect(() => call('schedule.RunNow', { task_id })).toThrow(
    expect.objectContaining({ code: 'ENV_NOT_READY' }),
  );
  // The server is still not running, so the second day lacks both. The results show that the
  // missing plan is reported first.
  state.settings.planMissing = true;
  await advance(DAY_MS);
  // Saving a task is refused without a plan as well, not just running one.
  for (const act of [() => call('schedule.RunNow', { task_id }), save]) {
    expect(act).toThrow(expect.objectContaining({ code: 'PLAN_REQUIRED' }));
  }
  expect(runs(task_id).map(({ status, reason }) => `${status} ${reason}`)).toEqual([
    'skipped subscription_inactive',
    'skipped environment_not_ready',
  ]);
});

it('does nothing with what an agent proposes until the user confirms it', async () => {
  const { call, addSession, advance, list, runs } = openProject();
  const log = addSession({ project_id: 'p1' });
  // Sends a message that makes the agent propose a task, and returns the newest entry of the
  // project's list. Each call needs its own message id.
  const propose = async (clientMsgId: string) => {
    call('session.SendMessage', { session_id: 's1', clientMsgId, text: '#schedules' });
    await settle();
    return list().at(-1);
  };

  const { task_id, ...draft } = await propose('m1');
  expect(draft).toMatchObject({ status: 'pending_confirm', enabled: false, kind: 'agent' });
  // Time passes over the draft without a run, so it isn't merely late.
  await advance(2 * HOUR_MS);
  expect(runs(task_id)).toEqual([]);
  const task = call('schedule.ConfirmDraft', { task_id });
  // The next run is worked out on confirmation and lies on the following Monday.
  expect(task).toMatchObject({ enabled: true, next_run_at: '2026-03-09T01:00:00.000Z' });
  expect(task.status).toBeUndefined();

  call('schedule.DiscardDraft', { task_id: (await propose('m2')).task_id });
  await propose('m3');
  // What is left is the confirmed task and the third proposal; the second was discarded.
  expect(list()).toHaveLength(2);
  // A day is enough for the unconfirmed draft to vanish, while the confirmed task stays.
  await advance(DAY_MS);
  expect(list().map((left) => left.task_id)).toEqual([task_id]);

  call('schedule.DeleteSchedule', { task_id });
  // The deletion is also written into the chat that proposed the task, so that its reader learns
  // of it.
  expect(log.events.at(-1)?.payload).toMatchObject({ schedule_deleted: { task_id } });
});

it('keeps fields of a task that only its client knows', () => {
  const { save } = openProject();
  const { task_id } = save({}, { colour: 'green' });
  // The unknown field must come back with its new value, which shows that an update takes it over
  // as well.
  expect(save({ task_id, name: 'Teas' }, { colour: 'red' })).toMatchObject({
    task_id,
    name: 'Teas',
    spec: { colour: 'red' },
  });
});

it.each([
  { why: 'lets an agent run too often', fields: { cron: '*/10 * * * *' } },
  { why: 'has no plan', fields: { cron: undefined } },
  { why: 'has two plans', fields: { run_once_at: '2026-03-03T08:00:00.000Z' } },
  { why: 'is over already', fields: { cron: undefined, run_once_at: '2026-03-02T07:00:00.000Z' } },
  { why: 'has too long a name', fields: { name: 'x'.repeat(65) } },
  { why: 'says nothing', spec: { prompt: ' ' } },
  { why: 'names no program', fields: { kind: 'script' }, spec: { argv: [''] } },
])('refuses a task that $why', ({ fields, spec }) => {
  const { save } = openProject();
  expect(() => save(fields, spec)).toThrow(expect.objectContaining({ code: 'INVALID_ARGUMENT' }));
  // The same rule of one run a minute would be too often for an agent, so the shortest interval
  // depends on the kind of task.
  expect(save({ kind: 'script', cron: '* * * * *' }, { argv: ['true'] }).enabled).toBe(true);
});

/** A session with one timer, at 08:00 UTC on a Monday. */
function openTimer(plan: object, spec: object = {}) {
  // The plan is spread last, so a case can replace any default, including the whole spec.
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
  // Saved at once, so an invalid plan makes openTimer itself throw. The tests of refused timers
  // count on that.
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
        // A post is shown as the timer's name and its text, and a timer event as its action with
        // the reason, if there is one. Other events yield nothing.
        if (payload.trigger) return [`${payload.timer.name}: ${payload.text}`];
        const { action, reason } = payload.timer_event ?? {};
        return action ? [[action, reason].filter(Boolean).join(' ')] : [];
      }),
  };
}

it('a timer with a delay posts its prompt once and is then off', async () => {
  const { task, advance, told, list } = openTimer({ delay_seconds: 600 });
  // 600 seconds after 08:00 is 08:10.
  expect(task).toMatchObject({ enabled: true, next_run_at: '2026-03-02T08:10:00.000Z' });
  // At 08:09 there is no post yet. The half hour after that would also show a second one.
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
  // This prompt leaves the agent waiting for a permission that nobody gives, so the session is
  // busy when the timer is due.
  timer.call('session.SendMessage', { session_id: 's1', clientMsgId: 'm1', text: '#permission' });
  // 09:30 in Berlin is 08:30 UTC, which these 31 minutes just pass. A skipped run is told to the
  // session, while a queued one leaves a waiting message instead.
  await timer.advance(31 * MINUTE_MS);
  expect(timer.told()).toEqual(told);
  expect(timer.call('session.ListQueuedMessages', { session_id: 's1' }).items).toHaveLength(queued);
});

it('a repeating timer warns a day before it expires, can be renewed, and is turned off in the end', async () => {
  // Due once a year on the first of January, so the timer doesn't post during the test and the
  // events are about its lifetime alone.
  const { task, save, advance, told, list } = openTimer({ cron: '0 12 1 1 *' });
  expect(task.expires_at).toBe('2026-03-09T08:00:00.000Z');
  // The timer lasts 7 days, so its warning came on day 6, half a day ago.
  await advance(6.5 * DAY_MS);
  expect(told()).toEqual(['created', 'expiring']);
  // The new week is added to the old expiry and not to the moment of renewal, so renewing early
  // loses no time.
  expect(save({ task_id: task.task_id, renew: true }).expires_at).toBe('2026-03-16T08:00:00.000Z');
  // Reaches day 14.5, past the second warning on day 13 and the end on day 14.
  await advance(8 * DAY_MS);
  expect(told()).toEqual(['created', 'expiring', 'renewed', 'expiring', 'expired']);
  expect(list()).toMatchObject([{ enabled: false }]);
});

it('can be run at once, turned off and on, and deleted', async () => {
  const { call, task, told, list } = openTimer({ cron: '0 12 * * *' });
  const { task_id } = task;
  // A timer's run is over as soon as its prompt is posted, so the answer already says succeeded
  // and names the timer's own session.
  expect(call('schedule.RunNow', { task_id })).toMatchObject({
    run_id: expect.any(String),
    status: 'succeeded',
    session_id: 's1',
  });
  await settle();
  expect(call('schedule.Toggle', { task_id, enabled: false }).next_run_at).toBeUndefined();
  // The clock hasn't moved, so turning the timer on again finds the same next run as at the start.
  expect(call('schedule.Toggle', { task_id, enabled: true }).next_run_at).toBe(task.next_run_at);
  call('schedule.DeleteSchedule', { task_id });
  expect(list()).toEqual([]);
  // Turning it off is told as cancelled by the user, and turning it on as an update.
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
  // The plan is saved inside openTimer, so the whole call goes into the function that must throw.
  expect(() => openTimer(plan)).toThrow(expect.objectContaining({ code: 'INVALID_ARGUMENT' }));
});
