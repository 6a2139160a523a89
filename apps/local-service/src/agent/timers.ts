import { randomUUID } from 'node:crypto';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import type { Agent } from './agent.ts';
import { createAlarms, type AlarmsOptions, type Moment } from './alarms.ts';
import { isTimer, nextRunAt, schedules } from './schedules.ts';
import type { TimerEvent } from './events.ts';
import { isClosed, isStatus } from './history.ts';

/**
 * The timers of sessions. Each posts its prompt into its session as a message of the user, once or
 * again and again; a repeating one is turned off when it expires.
 */
export interface Timers {
  /** Stores a timer, plans its next run and tells its session what became of it. */
  save: (task: ScheduleTask, action: TimerEvent['action'], reason?: string) => ScheduleTask;
  /** Posts the prompt now; the plan stays as it is. */
  run: (task: ScheduleTask) => ScheduleRun;
  remove: (task: ScheduleTask) => void;
  close: () => void;
}

export interface TimersOptions extends Pick<AlarmsOptions, 'sleep'> {
  state: ServiceState;
  agent: Pick<Agent, 'send' | 'isBusy'>;
}

const DAY_MS = 24 * 60 * 60_000;

export function createTimers({ state, agent, sleep }: TimersOptions): Timers {
  const tasks = schedules(state);
  const alarms = createAlarms({ now: state.now, sleep });

  function save(task: ScheduleTask, action: TimerEvent['action'], reason?: string): ScheduleTask {
    const planned = keep({ ...task, next_run_at: nextRunAt(task, state.now()) });
    tell(planned, action, reason);
    return planned;
  }

  function keep(task: ScheduleTask): ScheduleTask {
    tasks.set(task.task_id, task);
    setAlarm(task);
    return task;
  }

  /** Waits for whatever happens to the timer next. */
  function setAlarm(task: ScheduleTask): void {
    alarms.set(task.task_id, task.enabled ? nextMoment(task) : undefined);
  }

  function nextMoment(task: ScheduleTask): Moment | undefined {
    const expiresMs = Date.parse(task.expires_at ?? '');
    const moments: Moment[] = [
      { atMs: expiresMs, happens: () => save({ ...task, enabled: false }, 'expired') },
      { atMs: Date.parse(task.next_run_at ?? ''), happens: () => runAsPlanned(task) },
    ];
    if (!isWarned(task)) moments.push({ atMs: expiresMs - DAY_MS, happens: () => warn(task) });
    return moments.filter(({ atMs }) => atMs >= 0).toSorted((a, b) => a.atMs - b.atMs)[0];
  }

  function runAsPlanned(task: ScheduleTask): void {
    const last_run = post(task);
    const next = { ...task, last_run, enabled: task.cron !== undefined };
    keep({ ...next, next_run_at: nextRunAt(next, state.now()) });
  }

  function warn(task: ScheduleTask): void {
    tell(task, 'expiring');
    setAlarm(task);
  }

  function isWarned({ task_id, expires_at }: ScheduleTask): boolean {
    return (sessionOf(task_id)?.events ?? []).some(
      (event) =>
        isStatus(event) &&
        event.payload.status === 'timer_event' &&
        event.payload.timer_event.task_id === task_id &&
        event.payload.timer_event.action === 'expiring' &&
        event.payload.timer_event.expires_at === expires_at,
    );
  }

  function post(task: ScheduleTask): ScheduleRun {
    const { source_session_id: session_id, name, spec } = task;
    const run = {
      run_id: randomUUID(),
      session_id,
      created_at: new Date(state.now()).toISOString(),
    };
    const log = sessionOf(task.task_id);
    const reason = !log || isClosed(log) ? 'session_gone' : obstacle(log, task);
    if (!log || reason) {
      tell(task, 'skipped', reason);
      return { ...run, status: 'skipped', reason };
    }
    const { queued } = agent.send(log, {
      clientMsgId: `qd_timer_${run.run_id}`,
      text: spec.prompt,
      timer: { name },
    });
    return queued
      ? { ...run, status: 'queued', reason: 'queued' }
      : { ...run, status: 'succeeded', reason: 'delivered' };
  }

  function obstacle(log: SessionLog, task: ScheduleTask): string | undefined {
    if (log.session.state === 'paused') return 'session_paused';
    const onBusy = task.spec.on_busy ?? (task.cron ? 'skip' : 'queue');
    return onBusy === 'skip' && agent.isBusy(log) ? 'session_busy' : undefined;
  }

  function tell(task: ScheduleTask, action: TimerEvent['action'], reason?: string): void {
    const { task_id, name, expires_at } = task;
    const log = sessionOf(task_id);
    log?.append('status', {
      status: 'timer_event',
      timer_event: { task_id, action, name, reason, expires_at },
    });
    log?.update({}, 'changes');
  }

  function sessionOf(taskId: string): SessionLog | undefined {
    return state.sessions.get(tasks.get(taskId)?.source_session_id ?? '');
  }

  for (const task of tasks.values()) if (isTimer(task)) setAlarm(task);

  return {
    save,
    run(task) {
      const last_run = post(task);
      keep({ ...task, last_run });
      return last_run;
    },
    remove(task) {
      alarms.set(task.task_id, undefined);
      tell(task, 'deleted');
      tasks.delete(task.task_id);
    },
    close: alarms.close,
  };
}
