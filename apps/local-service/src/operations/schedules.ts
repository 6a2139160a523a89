import { randomUUID } from 'node:crypto';
import type { ScheduleSpec, ScheduleTask } from '@qd/contracts/schedule.ts';
import { nextCronTime, parseCron } from '../agent/cron.ts';
import type { Timers } from '../agent/timers.ts';
import {
  owns,
  ServiceError,
  sessionOf,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readFlag, readInteger, readText, requireText } from '../params.ts';

/** How long a repeating timer runs, and by how much renewing extends it. */
const LIFETIME_MS = 7 * 24 * 60 * 60_000;
const HOUR_MS = 60 * 60_000;
const MIN_INTERVAL_MS = 5 * 60_000;

/** The timers of sessions. */
export const scheduleHandlers = (timers: Timers): OperationHandlers => ({
  'schedule.ListSchedules'(params, context) {
    const { session_id, project_id } = params;
    const own = [...timers.tasks.values()].filter(
      (task) =>
        isOwn(task, context) &&
        (!session_id || session_id === task.source_session_id) &&
        (!project_id || project_id === task.project_id),
    );
    const start = readInteger(params, 'cursor') ?? 0;
    const end = start + (readInteger(params, 'limit') ?? 50);
    const page = end < own.length ? { next_cursor: String(end) } : {};
    return { items: own.slice(start, end), page };
  },

  'schedule.UpsertSchedule'(params, context) {
    if (params.scope !== 'session') throw new ServiceError('NOT_IMPLEMENTED');
    const known = params.task_id ? taskOf(timers, params, context) : undefined;
    const { session } = sessionOf({ session_id: params.source_session_id }, context);
    const nowMs = context.state.now();
    const plan = readPlan(params, nowMs) ?? known ?? refuse('cron');
    const isRenewal = readFlag(params, 'renew') ?? false;
    const task: ScheduleTask = {
      task_id: known?.task_id ?? `t_${randomUUID()}`,
      scope: 'session',
      source_session_id: session.session_id,
      name: requireText(params, 'name'),
      kind: 'agent',
      cron: plan.cron,
      run_once_at: plan.run_once_at,
      timezone: readZone(params),
      enabled: readFlag(params, 'enabled') ?? true,
      created_at: known?.created_at ?? new Date(nowMs).toISOString(),
      expires_at: known?.expires_at,
      last_run: known?.last_run,
      spec: readSpec(params),
    };
    if (task.cron && (!known || isRenewal)) {
      const fromMs = Math.max(nowMs, Date.parse(known?.expires_at ?? '') || 0);
      task.expires_at = new Date(fromMs + LIFETIME_MS).toISOString();
    }
    return timers.save(task, isRenewal ? 'renewed' : known ? 'updated' : 'created');
  },

  'schedule.Toggle'(params, context) {
    const task = taskOf(timers, params, context);
    const enabled = readFlag(params, 'enabled') ?? refuse('enabled');
    const endsAt = task.expires_at ?? task.run_once_at ?? '';
    if (enabled && Date.parse(endsAt) <= context.state.now()) throw new ServiceError('CONFLICT');
    return enabled
      ? timers.save({ ...task, enabled }, 'updated')
      : timers.save({ ...task, enabled }, 'cancelled', 'user');
  },

  'schedule.RunNow': (params, context) => timers.run(taskOf(timers, params, context)),

  'schedule.DeleteSchedule'(params, context) {
    timers.remove(taskOf(timers, params, context));
  },
});

function taskOf(timers: Timers, params: Params, context: CallContext): ScheduleTask {
  const task = timers.tasks.get(requireText(params, 'task_id'));
  if (!task || !isOwn(task, context)) throw new ServiceError('NOT_FOUND');
  return task;
}

function isOwn(task: ScheduleTask, context: CallContext): boolean {
  const log = context.state.sessions.get(task.source_session_id ?? '');
  return owns(context, log?.session.workspace_id);
}

/** When the timer runs; `undefined` when the request leaves that as it is. */
function readPlan(
  params: Params,
  nowMs: number,
): Pick<ScheduleTask, 'cron' | 'run_once_at'> | undefined {
  const delaySeconds = readInteger(params, 'delay_seconds');
  if (delaySeconds !== undefined) {
    if (delaySeconds < 60 || delaySeconds * 1000 > LIFETIME_MS) return refuse('delay_seconds');
    return { run_once_at: new Date(nowMs + delaySeconds * 1000).toISOString() };
  }
  const cron = readText(params, 'cron');
  if (!cron) return undefined;
  return hasValidInterval(cron, readZone(params), nowMs) ? { cron } : refuse('cron');
}

/** The rule fits some day, and never twice within the shortest interval. */
function hasValidInterval(cron: string, timezone: string, nowMs: number): boolean {
  const rule = parseCron(cron);
  const firstMs = rule && nextCronTime(rule, timezone, nowMs);
  if (!rule || !firstMs) return false;
  // Minutes repeat every hour, so one hour shows every short distance.
  for (let lastMs = firstMs; lastMs <= firstMs + HOUR_MS;) {
    const nextMs = nextCronTime(rule, timezone, lastMs) ?? Infinity;
    if (nextMs - lastMs < MIN_INTERVAL_MS) return false;
    lastMs = nextMs;
  }
  return true;
}

function readZone(params: Params): string {
  const timezone = requireText(params, 'timezone');
  try {
    return new Intl.DateTimeFormat('en', { timeZone: timezone }).resolvedOptions().timeZone;
  } catch {
    return refuse('timezone');
  }
}

function readSpec(params: Params): ScheduleSpec {
  const spec = (params.spec ?? {}) as Params;
  const on_busy = readText(spec, 'on_busy');
  return {
    prompt: requireText(spec, 'prompt'),
    ...((on_busy === 'skip' || on_busy === 'queue') && { on_busy }),
    ...(Array.isArray(spec.notify_on) && { notify_on: spec.notify_on }),
  };
}

function refuse(field: string): never {
  throw new ServiceError('INVALID_ARGUMENT', undefined, { field });
}
