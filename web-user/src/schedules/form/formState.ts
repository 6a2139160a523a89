import type { Project } from '@qd/contracts/project.ts';
import type { ScheduleSpec, ScheduleTask, UpsertScheduleRequest } from '@qd/contracts/schedule.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { NewTaskChoice } from '#models/model-choice/index.ts';
import { NOTIFY_OPTIONS, notifyModeOf, type NotifyMode, type SessionMode } from '../choices.ts';
import {
  buildCron,
  intervalChoices,
  parseRepeatRule,
  type Repeat,
  type RepeatRule,
  type TaskKind,
} from '../repeatRule.ts';
import { upcomingDateOptions } from '../scheduleTimes.ts';
import { defaultTaskName } from '../taskTexts.ts';
import { deviceTimeZone, zonedWallTimeToIso } from '../zones.ts';

/** What the user has chosen so far. */
export interface ScheduleFormState {
  projectId: string;
  kind: TaskKind;
  prompt: string;
  /** The task's own, or this device's. Nobody chooses it. */
  zone: string;
  rule: RepeatRule;
  notify: NotifyMode;
  sessionMode: SessionMode;
  model: NewTaskChoice;
}

/** A new task that has to wait for the plan. A payment on another page may lie between. */
export type ScheduleFormDraft = {
  prompt: string;
  project_id?: string;
  repeat?: Exclude<Repeat, 'existing'>;
  time?: string;
  weekday?: string;
  minutes?: number;
  date?: string;
  notify?: NotifyMode;
  session_mode?: SessionMode;
};

export type ListedProject = Pick<Project, 'project_id' | 'name'>;

/** The task as the form opens with it. */
export function stateOfTask(task: ScheduleTask): ScheduleFormState {
  const { spec, cron, run_once_at, timezone } = task;
  return {
    projectId: task.project_id ?? '',
    kind: task.kind,
    prompt: spec.prompt ?? '',
    zone: timezone,
    rule: parseRepeatRule(cron, run_once_at, timezone),
    notify: notifyModeOf(spec.notify_on),
    sessionMode: spec.session_mode ?? 'new_each_run',
    model: {
      harness: spec.harness ?? 'claude_code',
      model: spec.model,
      effort: spec.reasoning_effort as NewTaskChoice['effort'],
    },
  };
}

export interface NewTaskFacts {
  draft?: ScheduleFormDraft;
  projects: readonly ListedProject[];
  /** The latest change first. */
  sessions: readonly Session[];
  /** What new tasks usually run with. */
  model: NewTaskChoice;
}

export function stateOfNewTask({
  draft = { prompt: '' },
  projects,
  sessions,
  model,
}: NewTaskFacts): ScheduleFormState {
  const zone = deviceTimeZone() ?? 'UTC';
  return {
    projectId: usualProject(draft.project_id, projects, sessions),
    kind: 'agent',
    prompt: draft.prompt,
    zone,
    rule: ruleOfDraft(draft, zone),
    notify: draft.notify ?? 'failed',
    sessionMode: draft.session_mode ?? 'new_each_run',
    model,
  };
}

/** A new task that was begun before. What is gone or overtaken by now is chosen anew. */
export function stateByNow(
  begun: ScheduleFormState,
  usual: ScheduleFormState,
  projects: readonly ListedProject[],
): ScheduleFormState {
  const { projectId, rule, zone } = begun;
  const isListed = projects.some(({ project_id }) => project_id === projectId);
  const isOver =
    rule.repeat === 'once' && !upcomingDateOptions(zone).some(([date]) => date === rule.date);
  return {
    ...begun,
    projectId: isListed ? projectId : usual.projectId,
    rule: isOver ? { ...rule, repeat: usual.rule.repeat, date: '' } : rule,
  };
}

/** The project that the draft names, else the one that the user worked on last. */
function usualProject(
  wanted: string | undefined,
  projects: readonly ListedProject[],
  sessions: readonly Session[],
): string {
  const isListed = (id?: string) => projects.some(({ project_id }) => project_id === id);
  if (wanted && isListed(wanted)) return wanted;
  const latest = sessions.find(
    ({ state, project_id }) =>
      state !== 'deleted' && state !== 'archived' && project_id && isListed(project_id),
  );
  return latest?.project_id ?? projects[0]?.project_id ?? '';
}

/** What time has overtaken since the draft was written is left out. */
function ruleOfDraft(draft: ScheduleFormDraft, zone: string): RepeatRule {
  const usual = parseRepeatRule();
  const isAhead = upcomingDateOptions(zone).some(([date]) => date === draft.date);
  const { repeat = usual.repeat, minutes = usual.minutes } = draft;
  return {
    ...usual,
    repeat: repeat === 'once' && !isAhead ? usual.repeat : repeat,
    date: isAhead && draft.date ? draft.date : '',
    time: draft.time ?? usual.time,
    weekday: draft.weekday ?? usual.weekday,
    minutes: intervalChoices('agent').includes(minutes) ? minutes : usual.minutes,
  };
}

/** Such a task can't move to another project. */
export function isProjectLocked({ source_session_id, status, spec }: ScheduleTask): boolean {
  return Boolean(
    source_session_id ||
    status === 'pending_confirm' ||
    spec.tool_exec_site === 'local_device' ||
    spec.runner_machine_id ||
    spec.exec_machine_id,
  );
}

/** What is sent for the form. Throws what is wrong with the repetition. */
export function requestOf(state: ScheduleFormState, task?: ScheduleTask): UpsertScheduleRequest {
  const { projectId, kind, prompt, zone, rule } = state;
  const isOnce = rule.repeat === 'once';
  return {
    task_id: task?.task_id,
    project_id: projectId,
    name: task?.name || defaultTaskName(prompt.trim()),
    kind,
    timezone: zone,
    ...(isOnce
      ? { run_once_at: zonedWallTimeToIso(rule.date, rule.time, zone) ?? '' }
      : { cron: buildCron(rule, kind) }),
    enabled: task?.enabled ?? true,
    spec: specOf(state, task),
  };
}

function specOf(state: ScheduleFormState, task: ScheduleTask | undefined): ScheduleSpec {
  const { kind, prompt, notify, sessionMode, model } = state;
  // What is as it was is sent back as it was stored.
  const before = task && stateOfTask(task);
  const isSameModel = JSON.stringify(model) === JSON.stringify(before?.model);
  // Tasks in the cloud run with the service's own permissions.
  const { permission_mode: _mode, ...stored } = task?.spec ?? {};
  const isAgent = kind === 'agent';
  return {
    ...stored,
    timeout_seconds: stored.timeout_seconds ?? 3600,
    ...(notify !== before?.notify && { notify_on: NOTIFY_OPTIONS[notify].notifyOn }),
    ...(isAgent && { prompt: prompt.trim(), session_mode: sessionMode }),
    // What isn't chosen takes away what was stored.
    ...(isAgent &&
      !isSameModel && {
        harness: model.harness,
        model: model.model,
        reasoning_effort: model.effort,
      }),
  };
}

/** The new task, to be gone on with once there is a plan. */
export function draftOf(state: ScheduleFormState): ScheduleFormDraft {
  const { prompt, projectId, rule, notify, sessionMode } = state;
  const { repeat, time, weekday, minutes, date } = rule;
  return {
    prompt,
    ...(projectId && { project_id: projectId }),
    ...(repeat !== 'existing' && { repeat }),
    time,
    weekday,
    minutes,
    ...(date && { date }),
    notify,
    session_mode: sessionMode,
  };
}
