/*
 * Plans tasks with alarms, starts their runs in chats and works out from the chats' events how
 * each run ends. An alarm or a caller starts a run. It is recorded before its message goes to the
 * agent, because the events that come back are matched to it through the stored run and the set of
 * active ids. A final status then flows back into the task as its last run and failure count,
 * which can pause the task. Creation first subscribes to events, then settles the runs left over
 * from before, then sets the alarms of the stored tasks.
 */
import { randomUUID } from 'node:crypto';
import type { PersistedEvent, TurnEndReasons, TurnEndStatus } from '@qd/contracts/events.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { newSession } from '../operations/sessions.ts';
import { environments, hasPlan } from '../operations/workspace.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { Project, ServiceState, User } from '../state.ts';
import type { Agent } from './agent.ts';
import { createAlarms, type AlarmsOptions } from './alarms.ts';
import { endsTurn, type StatusPayload, type TurnEnd } from './events.ts';
import { findUserMessage, isClosed, isStatus, openApprovals } from './history.ts';
import { tellOfTask } from './scheduleNews.ts';
import {
  isTimer,
  nextRunAt,
  SCHEDULE_ID_PREFIX,
  scheduleRuns,
  schedules,
  type KeptRun,
} from './schedules.ts';
import { commandLine, runScript } from './scriptWork.ts';

/**
 * The scheduled tasks of projects. A run is a turn of a chat: of the agent, or of a script that runs in
 * the project's folder.
 *
 *   queued → running → succeeded | failed | cancelled      or skipped, when it can't begin
 *
 * A task that an agent proposes does nothing until the user confirms it.
 */
export interface ProjectTasks {
  /** Stores a task and plans its next run. */
  save: (task: ScheduleTask) => ScheduleTask;
  /** Runs it now; the plan stays as it is. */
  run: (task: ScheduleTask) => ScheduleRun;
  /** Removes it with its runs. The chats stay. */
  remove: (task: ScheduleTask) => void;
  close: () => void;
}

export interface ProjectTasksOptions extends Pick<AlarmsOptions, 'sleep'> {
  state: ServiceState;
  agent: Pick<Agent, 'send' | 'play' | 'isBusy' | 'stopTurn' | 'resolveApproval'>;
}

const APPROVAL_WAIT_MS = 15 * 60_000;
const DRAFT_LIFETIME_MS = 24 * 60 * 60_000;
const MAX_FAILURES = 3;
const MAX_KEPT_RUNS = 100;
const DEFAULT_TIMEOUT_SECONDS = 3600;

/**
 * A stopped turn gets this far only for a reason that GOES_ON marks false, since progressOf passes
 * over the others.
 */
const OUTCOMES: Record<TurnEndStatus, ScheduleRun['status']> = {
  turn_completed: 'succeeded',
  turn_stopped: 'cancelled',
  run_interrupted: 'failed',
  run_failed: 'failed',
};
/** Whether the work goes on with the user's next words, or when the computer is back. */
const GOES_ON: Record<TurnEndReasons['turn_stopped'], boolean> = {
  user_stopped: false,
  steered: true,
  helper_offline: true,
  machine_revoked: false,
  runner_upgrade: false,
  shutdown: false,
};

export function createProjectTasks({ state, agent, sleep }: ProjectTasksOptions): ProjectTasks {
  const tasks = schedules(state);
  const runs = scheduleRuns(state);
  // One set of alarms serves three kinds of key: a task id for its next run or a draft's expiry, a
  // run id for its time limit, and a prefixed run id for open approvals.
  const alarms = createAlarms({ now: state.now, sleep });
  /** Ids of the runs that are under way. */
  const active = new Set([...runs.values()].filter(isActive).map(({ run_id }) => run_id));

  function save(task: ScheduleTask): ScheduleTask {
    // A draft shows when it would run.
    const planned = { ...task, enabled: task.enabled || isDraft(task) };
    // Only the time is worked out as if a draft were enabled; the stored task keeps its own flag.
    return keep({ ...task, next_run_at: nextRunAt(planned, state.now()) });
  }

  // Storing a task also sets its alarm again, so the two can't drift apart. A draft's alarm
  // removes it at its expiry, whatever next_run_at says.
  function keep(task: ScheduleTask): ScheduleTask {
    tasks.set(task.task_id, task);
    const { task_id, enabled, next_run_at = '', expires_at = '' } = task;
    if (isDraft(task)) {
      alarms.set(task_id, { atMs: Date.parse(expires_at), happens: () => remove(task) });
    } else if (enabled && next_run_at) {
      // Hands on the id, not the task: the task may have changed by the time the alarm rings.
      alarms.set(task_id, { atMs: Date.parse(next_run_at), happens: () => runAsPlanned(task_id) });
    } else {
      alarms.set(task_id, undefined);
    }
    return task;
  }

  // Merges into the task as stored now, and does nothing once it is removed. Unlike save it leaves
  // next_run_at alone, so the alarm is set again for the time already planned. That is why
  // runAsPlanned must move the plan on before it starts a run.
  function change(taskId: string, fields: Partial<ScheduleTask>): ScheduleTask | undefined {
    const task = tasks.get(taskId);
    return task && keep({ ...task, ...fields });
  }

  function runAsPlanned(taskId: string): void {
    const task = tasks.get(taskId);
    if (!task) return;
    const isThere = state.projects.has(task.project_id ?? '');
    // First the plan: a run may end at once, and change the task.
    const next = save({ ...task, enabled: isThere && task.cron !== undefined });
    if (isThere) run(next);
  }

  // A run that can't begin is still recorded, as skipped and without a chat. It goes to record and
  // not to finish, so it neither raises nor resets the failure count.
  function run(task: ScheduleTask): ScheduleRun {
    const project = state.projects.get(task.project_id ?? '');
    const begun: KeptRun = {
      run_id: randomUUID(),
      task_id: task.task_id,
      status: 'queued',
      created_at: new Date(state.now()).toISOString(),
    };
    const known = keptChat(task);
    const reason = obstacle(task, project, known);
    if (reason || !project) return record({ ...begun, status: 'skipped', reason });

    const log = known ?? openChat(task, project);
    const queued = { ...begun, session_id: log.session.session_id };
    // Must come before the message is sent: hear finds a run only if it is active and carries the
    // chat's id.
    record(queued);
    limitRun(queued);
    const { argv = [], prompt } = task.spec;
    const clientMsgId = messageIdOf(begun.run_id);
    if (task.kind === 'script') {
      const script = runScript({ argv, folder: project.localDir });
      agent.play(log, { clientMsgId, text: commandLine(argv) }, script);
    } else {
      agent.send(log, { clientMsgId, text: prompt });
    }
    // Reads the run again, since events may have moved it on while the message was being handed
    // over.
    return runs.get(begun.run_id) ?? queued;
  }

  /** Why a run can't begin. */
  function obstacle(
    { task_id }: ScheduleTask,
    project: Project | undefined,
    chat: SessionLog | undefined,
  ): string | undefined {
    const { workspace_id = '' } = project ?? {};
    const user = ownerOf(workspace_id);
    // The first reason found is the one recorded. While one run of a task is queued or running, a
    // second is skipped, whether planned or started by hand.
    if (runsOf(task_id).some(isActive)) return 'already_running';
    if (!user || !hasPlan({ state, user })) return 'subscription_inactive';
    if (environments(state).get(workspace_id)?.state !== 'running') return 'environment_not_ready';
    return chat && agent.isBusy(chat) ? 'session_busy' : undefined;
  }

  /** The chat that the task goes on in, once it has one. Scripts never need a second. */
  function keptChat({ task_id, kind, spec }: ScheduleTask): SessionLog | undefined {
    if (kind === 'agent' && spec.session_mode !== 'continue') return undefined;
    // Skipped runs have no chat and are passed over. If the latest chat is closed, the run opens a
    // new one and doesn't look for an older one.
    const last = runsOf(task_id).findLast(({ session_id }) => session_id);
    const log = state.sessions.get(last?.session_id ?? '');
    return log && !isClosed(log) ? log : undefined;
  }

  function openChat({ name, spec }: ScheduleTask, project: Project): SessionLog {
    const { session_id } = newSession(
      { state },
      {
        project_id: project.project_id,
        workspace_id: project.workspace_id,
        title: name,
        title_pending: false,
        run_location: 'cloud',
        permission_mode: 'ask',
        harness: spec.harness ?? 'claude_code',
        model: spec.model,
        reasoning_effort: spec.reasoning_effort,
      },
    );
    return state.sessions.get(session_id)!;
  }

  /** Keeps where a run stands, for its task too. */
  function record(changed: KeptRun): ScheduleRun {
    runs.set(changed.run_id, changed);
    if (isActive(changed)) active.add(changed.run_id);
    else active.delete(changed.run_id);
    const { task_id, ...shown } = changed;
    const own = runsOf(task_id);
    // Drops the oldest runs: of 103, the first 3 go; with 100 or fewer the slice is empty. This
    // needs the runs in the order they were created, with an updated run keeping its place.
    for (const { run_id } of own.slice(0, -MAX_KEPT_RUNS)) runs.delete(run_id);
    // An older run that ends late must not replace the newest one in what the task shows.
    if (own.at(-1)?.run_id === changed.run_id) change(task_id, { last_run: shown });
    return shown;
  }

  function follow(run: KeptRun, log: SessionLog): void {
    const status = progressOf(run, log);
    // Most of a turn's news leaves the status as it was, and then nothing is stored.
    if (status === run.status) return;
    if (isActive({ status })) record({ ...run, status });
    else finish({ ...run, status });
  }

  /** A run that takes too long is given up. */
  function limitRun({ run_id, task_id, session_id = '', created_at = '' }: KeptRun): void {
    const { timeout_seconds = DEFAULT_TIMEOUT_SECONDS } = tasks.get(task_id)?.spec ?? {};
    // Counts from the run's creation, not from now, so a restart gives no extra time: a run
    // created at 10:00 with 3600 seconds ends at 11:00, even if its limit is set again at 10:40.
    alarms.set(run_id, {
      atMs: Date.parse(created_at) + timeout_seconds * 1000,
      happens() {
        const run = runs.get(run_id);
        const log = state.sessions.get(session_id);
        if (!run || !log || !isActive(run)) return;
        // Finishes before stopping the turn. The run is then no longer active, so a stop event
        // can't turn the timeout into a cancellation.
        finish({ ...run, status: 'failed', reason: 'timeout' });
        agent.stopTurn(log);
      },
    });
  }

  function finish(run: KeptRun): void {
    alarms.set(run.run_id, undefined);
    record(run);
    const task = tasks.get(run.task_id);
    // A cancelled run says nothing about whether the task works, so the count stays and no news is
    // sent.
    if (!task || run.status === 'cancelled') return;

    const hasFailed = run.status === 'failed';
    const consecutive_failures = hasFailed ? (task.consecutive_failures ?? 0) + 1 : 0;
    change(task.task_id, { consecutive_failures });
    // With two failures counted, a third disables the task, and the news is of the pause instead
    // of the failure. One success in between starts again at 0. A task without cron was disabled
    // before its planned run, so it gets the plain failure news.
    if (task.enabled && consecutive_failures >= MAX_FAILURES) {
      change(task.task_id, { enabled: false, next_run_at: undefined });
      tellOfTask(task, 'paused', state);
    } else if (task.spec.notify_on?.includes(hasFailed ? 'failed' : 'completed')) {
      tellOfTask(task, hasFailed ? 'failed' : 'completed', state);
    }
  }

  function hear(event: PersistedEvent, log: SessionLog): void {
    if (isStatus(event)) hearOfDraft(event.payload, log);
    // Following a run may delete its id from this set during the loop, which a JavaScript Set
    // allows.
    for (const run_id of active) {
      const run = runs.get(run_id);
      if (run?.session_id !== log.session.session_id) continue;
      if (event.type === 'approval') watchApproval(run, log);
      else if (isStatus(event)) follow(run, log);
    }
  }

  /** Nobody may be there to answer. */
  function watchApproval({ run_id }: KeptRun, log: SessionLog): void {
    // Remembers which approvals were open at this event. When the alarm rings, only those still
    // open are denied; answered ones are left alone.
    const asked = openApprovals(log.events).map(({ approval_id }) => approval_id);
    alarms.set(`approval of ${run_id}`, {
      atMs: state.now() + APPROVAL_WAIT_MS,
      happens() {
        const run = runs.get(run_id);
        const open = openApprovals(log.events).filter((item) => asked.includes(item.approval_id));
        if (!run || open.length === 0) return;
        // Stores the reason before denying, because the denial may move the run on. Later records
        // copy the stored run and so keep the reason.
        record({ ...run, reason: 'approval_timeout' });
        for (const { approval_id } of open) {
          agent.resolveApproval(log, { approval_id, decision: 'deny', answered_by: 'system' });
        }
      },
    });
  }

  /** Agents propose tasks, and take them back, in what they tell of their work. */
  function hearOfDraft(payload: StatusPayload, { session }: SessionLog): void {
    if (payload.status === 'schedule_deleted') {
      const task = tasks.get(payload.schedule_deleted.task_id);
      // A chat can take back only a task that it proposed itself.
      if (task?.source_session_id === session.session_id) remove(task);
    }
    if (payload.status !== 'schedule_draft') return;
    const { prompt_preview: prompt, argv, expires_at, ...draft } = payload.schedule_draft;
    const nowMs = state.now();
    // The draft is stored disabled, with an expiry 24 hours from now if the agent named none. A
    // command takes the place of the prompt when both are given.
    save({
      ...draft,
      scope: 'project',
      source_session_id: session.session_id,
      status: 'pending_confirm',
      created_via: 'agent',
      enabled: false,
      created_at: new Date(nowMs).toISOString(),
      expires_at: expires_at ?? new Date(nowMs + DRAFT_LIFETIME_MS).toISOString(),
      spec: { ...(argv ? { argv } : { prompt }), notify_on: ['completed', 'failed'] },
    });
  }

  function remove({ task_id }: ScheduleTask): void {
    alarms.set(task_id, undefined);
    tasks.delete(task_id);
    // runsOf returns a new array, so runs can be deleted while looping over it.
    for (const { run_id } of runsOf(task_id)) {
      alarms.set(run_id, undefined);
      active.delete(run_id);
      runs.delete(run_id);
    }
  }

  function runsOf(taskId: string): KeptRun[] {
    return [...runs.values()].filter(({ task_id }) => task_id === taskId);
  }

  function ownerOf(workspaceId: string): User | undefined {
    return state.users.get(state.workspaces.get(workspaceId)?.user_id ?? '');
  }

  const unsubscribe = state.subscribe((notice) => {
    if (notice.kind !== 'session' || notice.delivery.stream !== 'persisted') return;
    hear(notice.delivery.event, notice.log);
  });

  // The service may have been away: what ran has ended, and what it missed is over.
  for (const run_id of active) {
    const run = runs.get(run_id)!;
    const log = state.sessions.get(run.session_id ?? '');
    // A run whose chat is still busy goes on under its old deadline. Any other counts as a failure
    // like those in normal work, and so may pause its task.
    if (log && agent.isBusy(log)) limitRun(run);
    else finish({ ...run, status: 'failed' });
  }
  for (const task of tasks.values()) {
    // A task with cron is planned anew from the present. One without keeps the time it was stored
    // with.
    if (!isTimer(task)) (task.cron ? save : keep)(task);
  }

  return {
    save,
    run,
    remove,
    close() {
      unsubscribe();
      alarms.close();
    },
  };
}

export function isDraft({ status }: ScheduleTask): boolean {
  return status === 'pending_confirm';
}

function isActive({ status }: Pick<ScheduleRun, 'status'>): boolean {
  return status === 'queued' || status === 'running';
}

/**
 * The only link from a chat back to a run: run sends its message under this id, and progressOf
 * looks for it.
 */
function messageIdOf(runId: string): string {
  return `${SCHEDULE_ID_PREFIX}${runId}`;
}

/** Where a run stands, by what its chat tells since the message that began it. */
function progressOf({ run_id }: KeptRun, { events }: SessionLog): ScheduleRun['status'] {
  const asked = findUserMessage(events, messageIdOf(run_id));
  if (!asked) return 'queued';
  // A continued chat also holds the ends of earlier turns, so only later events count. Say the
  // message has seq 12, a turn starts at 13, is steered at 15 and completes at 20: the run is
  // running from 13, still so after 15, and succeeded at 20.
  const told = events
    .filter(isStatus)
    .flatMap(({ seq, payload }) => (seq > asked.seq ? payload : []));
  const end = told.filter(endsTurn).find((payload) => !goesOn(payload));
  if (end) return OUTCOMES[end.status];
  return told.some(({ status }) => status === 'turn_started') ? 'running' : 'queued';
}

function goesOn(payload: TurnEnd): boolean {
  // A stop without a reason counts as the user's own, which ends the run.
  return payload.status === 'turn_stopped' && GOES_ON[payload.reason ?? 'user_stopped'];
}
