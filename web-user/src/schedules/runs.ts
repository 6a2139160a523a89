import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { isTurnEndStatus } from '@qd/core/domain/events/turnEnd.ts';
import { isKnownTimerReason, timerReasonText } from '@qd/core/domain/timers/sessionTimers.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

const runStatusTexts: Readonly<Record<ScheduleRun['status'], TextPair>> = {
  queued: texts.runQueued,
  running: texts.runRunning,
  succeeded: texts.runSucceeded,
  failed: commonWords.failed,
  skipped: texts.runSkipped,
  cancelled: commonWords.stopped,
};

const runReasonTexts: Readonly<Record<string, TextPair>> = {
  approval_timeout: texts.reasonApprovalTimeout,
  environment_not_ready: texts.reasonEnvNotReady,
  subscription_inactive: texts.reasonSubInactive,
  entitlement_required: texts.reasonEntitlement,
  already_running: texts.reasonAlreadyRunning,
  timeout: texts.reasonTimeout,
};

/** Errors after which the agent worked on as if nothing had been. */
const IGNORED_RUN_ERROR_CODES: ReadonlySet<unknown> = new Set([
  'github_no_repo_access',
  'plugin_skipped',
]);

/** “Failed · Timed out” */
export function runStatusText(run: ScheduleRun | undefined): string {
  if (!run) return translate(texts.neverRun);
  const known = lookUp(runStatusTexts, run.status);
  // A newer service may know more states.
  const status = known ? translate(known) : run.status;
  return run.reason ? `${status} · ${runReasonText(run.reason)}` : status;
}

function runReasonText(reason: string): string {
  const known = lookUp(runReasonTexts, reason);
  if (known) return translate(known);
  return isKnownTimerReason(reason) ? translate(timerReasonText(reason)) : reason;
}

export function isRunActive(run: ScheduleRun | undefined): boolean {
  return run?.status === 'queued' || run?.status === 'running';
}

/** The newer of what the list and the runs say of a task; of one run, the copy in which it ended. */
export function pickLatestRun(
  listed: ScheduleRun | undefined,
  reported: ScheduleRun | undefined,
): ScheduleRun | undefined {
  if (!listed || !reported) return reported ?? listed;
  if (listed.run_id === reported.run_id) {
    return isRunActive(reported) && !isRunActive(listed) ? listed : reported;
  }
  return (listed.created_at ?? '') > (reported.created_at ?? '') ? listed : reported;
}

/** Whether a run that went well, as the service says, may have ended on an error all the same. */
export function needsRunErrorCheck(task: ScheduleTask, run: ScheduleRun): boolean {
  return (
    run.status === 'succeeded' &&
    Boolean(run.session_id) &&
    task.kind === 'agent' &&
    (task.scope ?? 'project') === 'project' &&
    (task.spec.session_mode ?? 'new_each_run') === 'new_each_run'
  );
}

interface ToldByRun {
  status?: string;
  code?: string;
  message?: string;
  role?: string;
}

/**
 * The error that the agent stopped at, though its turn counts as completed; `null` for none.
 * `undefined` when the turn hasn't ended within these events.
 */
export function runErrorFromEvents(events: readonly PersistedEvent[]): string | null | undefined {
  let error: string | null = null;
  for (const { type, payload } of events.toSorted((a, b) => a.seq - b.seq)) {
    const told = payload as ToldByRun | undefined;
    if (type === 'status') {
      if (isTurnEndStatus(told?.status)) {
        return told?.status === 'turn_completed' ? error : null;
      }
    } else if (type === 'error') {
      if (!told || IGNORED_RUN_ERROR_CODES.has(told.code)) continue;
      error = told.message?.trim() || told.code || translate(texts.runError);
    } else if (type !== 'approval' && !(type === 'message' && told?.role === 'user')) {
      // The agent went on.
      error = null;
    }
  }
  return undefined;
}

export function withRunError(run: ScheduleRun, error: string | null | undefined): ScheduleRun {
  return error ? { ...run, status: 'failed', reason: error } : run;
}
