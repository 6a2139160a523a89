import type {
  ListScheduleRunsResponse,
  ListSchedulesResponse,
  ScheduleTask,
} from '@qd/contracts/schedule.ts';
import { isDraft, type ProjectTasks } from '../agent/projectTasks.ts';
import { isTimer, scheduleRuns, schedules } from '../agent/schedules.ts';
import type { Timers } from '../agent/timers.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { invalid, readFlag, readInteger, requireText } from '../params.ts';
import { readProjectTask } from './projectTask.ts';
import { readTimer } from './sessionTimer.ts';
import { hasPlan, requireServer } from './workspace.ts';

export interface SchedulesOptions {
  timers: Timers;
  projectTasks: ProjectTasks;
}

const UNCONFIRMED = {
  zh: '先在对话里确认这个定时任务',
  en: 'Confirm this scheduled task in its chat first',
};

/** Tasks of projects and timers of sessions, which live in one list. */
export const scheduleHandlers = (options: SchedulesOptions) => {
  const { timers, projectTasks } = options;

  /** Lets the chat that proposed a task show what became of it. */
  function tellSource(
    { source_session_id, task_id, name }: ScheduleTask,
    status: 'schedule_updated' | 'schedule_deleted',
    { state }: CallContext,
  ): void {
    state.sessions
      .get(source_session_id ?? '')
      ?.append('status', { status, [status]: { task_id, name } });
  }

  /** Confirms a draft, too: whoever turns it on has seen what it does. */
  function turnOn(task: ScheduleTask, context: CallContext): ScheduleTask {
    if (!hasPlan(context)) throw new ServiceError('PLAN_REQUIRED');
    const { expires_at: _lapses, status: _draft, ...rest } = task;
    const saved = projectTasks.save({ ...rest, enabled: true, consecutive_failures: 0 });
    tellSource(saved, 'schedule_updated', context);
    return saved;
  }

  function turnOff(task: ScheduleTask, context: CallContext): ScheduleTask {
    const saved = projectTasks.save({ ...task, enabled: false });
    tellSource(saved, 'schedule_updated', context);
    return saved;
  }

  return {
    'schedule.ListSchedules'(params, context): ListSchedulesResponse {
      const { session_id, project_id, scope } = params;
      const own = [...schedules(context.state).values()].filter(
        (task) =>
          (!scope || scope === (task.scope ?? 'project')) &&
          (!session_id || (isTimer(task) && session_id === task.source_session_id)) &&
          (!project_id || project_id === task.project_id) &&
          isOwn(task, context),
      );
      const start = readInteger(params, 'cursor') ?? 0;
      const end = start + (readInteger(params, 'limit') ?? 50);
      const page = end < own.length ? { next_cursor: String(end) } : {};
      return { items: own.slice(start, end), page };
    },

    'schedule.UpsertSchedule'(params, context) {
      const known = params.task_id ? taskOf(params, context) : undefined;
      if (params.scope === 'session') {
        const timer = readTimer(params, known, context);
        return timers.save(timer, params.renew ? 'renewed' : known ? 'updated' : 'created');
      }
      const task = readProjectTask(params, known, context);
      if (task.enabled && !hasPlan(context)) throw new ServiceError('PLAN_REQUIRED');
      const saved = projectTasks.save(task);
      if (known) tellSource(saved, 'schedule_updated', context);
      return saved;
    },

    'schedule.Toggle'(params, context) {
      const task = taskOf(params, context);
      const enabled = readFlag(params, 'enabled') ?? refuse('enabled');
      const endsAt = (isTimer(task) && task.expires_at) || task.run_once_at || '';
      if (enabled && Date.parse(endsAt) <= context.state.now()) throw new ServiceError('CONFLICT');
      if (!isTimer(task)) return enabled ? turnOn(task, context) : turnOff(task, context);
      return enabled
        ? timers.save({ ...task, enabled }, 'updated')
        : timers.save({ ...task, enabled }, 'cancelled', 'user');
    },

    'schedule.RunNow'(params, context) {
      const task = taskOf(params, context);
      if (isTimer(task)) return timers.run(task);
      if (isDraft(task)) throw new ServiceError('CONFLICT', UNCONFIRMED);
      if (!hasPlan(context)) throw new ServiceError('PLAN_REQUIRED');
      const { workspace_id = '' } = context.state.projects.get(task.project_id ?? '') ?? {};
      requireServer(workspace_id, context);
      return projectTasks.run(task);
    },

    'schedule.ConfirmDraft'(params, context) {
      return turnOn(draftOf(params, context), context);
    },

    'schedule.DiscardDraft'(params, context) {
      projectTasks.remove(draftOf(params, context));
    },

    'schedule.DeleteSchedule'(params, context) {
      const task = taskOf(params, context);
      if (isTimer(task)) return timers.remove(task);
      projectTasks.remove(task);
      // A draft that never became a task was cancelled, not deleted.
      if (!isDraft(task)) tellSource(task, 'schedule_deleted', context);
    },

    'schedule.ListRuns'(params, context): ListScheduleRunsResponse {
      const { task_id, last_run } = taskOf(params, context);
      const own = [...scheduleRuns(context.state).values()]
        .filter((run) => run.task_id === task_id)
        .map(({ task_id: _task, ...run }) => run)
        .toReversed();
      // Of a timer only the last one is kept; its chat tells the rest.
      return { items: own.length === 0 && last_run ? [last_run] : own };
    },
  } satisfies OperationHandlers;
};

function taskOf(params: Params, context: CallContext): ScheduleTask {
  const task = schedules(context.state).get(requireText(params, 'task_id'));
  if (!task || !isOwn(task, context)) throw new ServiceError('NOT_FOUND');
  return task;
}

function draftOf(params: Params, context: CallContext): ScheduleTask {
  const task = taskOf(params, context);
  if (!isDraft(task)) throw new ServiceError('CONFLICT');
  return task;
}

function isOwn(task: ScheduleTask, context: CallContext): boolean {
  const { sessions, projects } = context.state;
  const place = isTimer(task)
    ? sessions.get(task.source_session_id ?? '')?.session
    : projects.get(task.project_id ?? '');
  return owns(context, place?.workspace_id);
}

function refuse(field: string): never {
  throw invalid(field);
}
