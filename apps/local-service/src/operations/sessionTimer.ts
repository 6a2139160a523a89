import { randomUUID } from 'node:crypto';
import type { ScheduleSpec, ScheduleTask } from '@qd/contracts/schedule.ts';
import { sessionOf, type CallContext, type Params } from '../operation.ts';
import { invalid, readFlag, readInteger, readText, requireText } from '../params.ts';
import { readCron, readZone } from './scheduleFields.ts';

/** How long a repeating timer runs, and by how much renewing extends it. */
const LIFETIME_MS = 7 * 24 * 60 * 60_000;
const MIN_INTERVAL_MS = 5 * 60_000;

/** A session's timer as the request wants it. */
export function readTimer(
  params: Params,
  known: ScheduleTask | undefined,
  context: CallContext,
): ScheduleTask {
  const { session } = sessionOf({ session_id: params.source_session_id }, context);
  const nowMs = context.state.now();
  const plan = readPlan(params, nowMs) ?? known;
  if (!plan) throw invalid('cron');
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
  if (task.cron && (!known || readFlag(params, 'renew'))) {
    const fromMs = Math.max(nowMs, Date.parse(known?.expires_at ?? '') || 0);
    task.expires_at = new Date(fromMs + LIFETIME_MS).toISOString();
  }
  return task;
}

/** When the timer runs; `undefined` when the request leaves that as it is. */
function readPlan(
  params: Params,
  nowMs: number,
): Pick<ScheduleTask, 'cron' | 'run_once_at'> | undefined {
  const delaySeconds = readInteger(params, 'delay_seconds');
  if (delaySeconds !== undefined) {
    if (delaySeconds < 60 || delaySeconds * 1000 > LIFETIME_MS) throw invalid('delay_seconds');
    return { run_once_at: new Date(nowMs + delaySeconds * 1000).toISOString() };
  }
  const limits = { timezone: readZone(params), nowMs, minIntervalMs: MIN_INTERVAL_MS };
  const cron = readCron(params, limits);
  return cron ? { cron } : undefined;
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
