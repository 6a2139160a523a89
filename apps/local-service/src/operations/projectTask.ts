import { randomUUID } from 'node:crypto';
import type { ScheduleSpec, ScheduleTask } from '@qd/contracts/schedule.ts';
import { projectOf, type CallContext, type Params } from '../operation.ts';
import { invalid, readFlag, readInteger, readText, requireText } from '../params.ts';
import { readCron, readZone } from './scheduleFields.ts';

const MINUTE_MS = 60_000;
const MIN_INTERVAL_MS = { agent: 15 * MINUTE_MS, script: MINUTE_MS };
const MAX_NAME_LENGTH = 64;
const MAX_PROMPT_BYTES = 16_384;

/** A project's task as the request wants it. What a client can't know of stays as it was. */
export function readProjectTask(
  params: Params,
  known: ScheduleTask | undefined,
  context: CallContext,
): ScheduleTask {
  const nowMs = context.state.now();
  const kind = readKind(params);
  const timezone = readZone(params);
  const limits = { timezone, nowMs, minIntervalMs: MIN_INTERVAL_MS[kind] };
  const cron = readCron(params, limits);
  const run_once_at = readText(params, 'run_once_at');
  const enabled = readFlag(params, 'enabled') ?? true;
  if (Boolean(cron) === Boolean(run_once_at)) throw invalid('cron');
  // Only a task that is on has to lie ahead: an ended one can still be renamed.
  const onceMs = Date.parse(run_once_at ?? '');
  if (run_once_at && !(onceMs > (enabled ? nowMs : 0))) throw invalid('run_once_at');

  const name = requireText(params, 'name').trim();
  if (name === '' || Array.from(name).length > MAX_NAME_LENGTH) throw invalid('name');
  return {
    created_at: new Date(nowMs).toISOString(),
    created_via: 'manual',
    ...known,
    task_id: known?.task_id ?? `t_${randomUUID()}`,
    scope: 'project',
    project_id: projectOf(params, context).project_id,
    name,
    kind,
    cron,
    run_once_at,
    timezone,
    enabled,
    spec: readSpec(params, kind),
  };
}

function readKind(params: Params): ScheduleTask['kind'] {
  const kind = requireText(params, 'kind');
  if (kind !== 'agent' && kind !== 'script') throw invalid('kind');
  return kind;
}

/** Keeps fields that this service doesn't know, as they are the client's own. */
function readSpec(params: Params, kind: ScheduleTask['kind']): ScheduleSpec {
  const spec = (params.spec ?? {}) as Params;
  const timeout = readInteger(spec, 'timeout_seconds') ?? 3600;
  if (timeout < 60 || timeout > 86_400) throw invalid('timeout_seconds');
  if (kind === 'agent') {
    const prompt = requireText(spec, 'prompt');
    if (!prompt.trim() || Buffer.byteLength(prompt) > MAX_PROMPT_BYTES) throw invalid('prompt');
  } else {
    const argv = spec.argv;
    const isCommand = Array.isArray(argv) && argv.every((part) => typeof part === 'string');
    if (!isCommand || !argv[0]?.trim()) throw invalid('argv');
  }
  return { ...spec, timeout_seconds: timeout };
}
