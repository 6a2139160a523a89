import type { ScheduleTask, UpsertScheduleRequest } from '@qd/contracts/schedule.ts';
import { ZhEnError } from '../../api/errors.ts';
import { localeOf } from '../../language.ts';
import { lookUp } from '../../lookUp.ts';
import { formatPair, type Language, type TextPair } from '../../text.ts';
import type { TimerEventSummary } from '../events/sessionEvent.ts';
import {
  failedReasonTexts,
  OTHER_FAILED_REASON,
  timerPanelTexts,
  sessionTimerTexts,
  timerReasonTexts,
} from './sessionTimerTexts.ts';
import type { NoticeTone } from '../fold/timelineItem.ts';

/** A timer expires on its own; renewing extends it. One that runs once has no expiry. */
export type SessionTimerState = 'active' | 'expiring' | 'expired' | 'off';
export type BusyPolicy = 'skip' | 'queue';

export interface NewTimerForm {
  prompt: string;
  name?: string;
  mode: 'delay' | 'cron';
  minutes: number;
  cron: string;
}

/** Begins the client message id of every message that a session timer posts. */
export const SESSION_TIMER_ID_PREFIX = 'qd_timer_';
/** How long before its end a timer counts as expiring. */
const TIMER_EXPIRING_MS = 24 * 60 * 60_000;

const MAX_DELAY_MINUTES = 7 * 24 * 60;
const NAME_MAX = 64;
const NO_TEXT: TextPair = { zh: '', en: '' };
const DASH = '—';

export function isSessionScopedTimer(task: ScheduleTask): boolean {
  return task.scope === 'session';
}

export function enabledTimers(tasks: readonly ScheduleTask[]): ScheduleTask[] {
  return tasks.filter((task) => task.enabled);
}

export function isOneShotTimer(task: ScheduleTask): boolean {
  return !task.cron && Boolean(task.run_once_at);
}

export function sessionTimerState(task: ScheduleTask, nowMs: number): SessionTimerState {
  // A timer without a readable expiry has NaN left, of which each comparison below is false.
  const expiresAt = isOneShotTimer(task) ? undefined : task.expires_at;
  const leftMs = Date.parse(expiresAt ?? '') - nowMs;
  if (leftMs <= 0) return 'expired';
  if (!task.enabled) return 'off';
  return leftMs <= TIMER_EXPIRING_MS ? 'expiring' : 'active';
}

/** What a timer does when it fires while its session is at work. */
export function timerOnBusy(task: ScheduleTask): BusyPolicy {
  return task.spec.on_busy ?? (isOneShotTimer(task) ? 'queue' : 'skip');
}

export function busyPolicyLabel(policy: BusyPolicy): TextPair {
  return policy === 'queue' ? timerPanelTexts.busyQueue : timerPanelTexts.busySkip;
}

/** The request that renews a repeating timer. One that only its expiry turned off comes back on. */
export function timerRenewalRequest(task: ScheduleTask, nowMs: number): UpsertScheduleRequest {
  const { prompt, on_busy: onBusy, notify_on: notifyOn } = task.spec;
  return {
    task_id: task.task_id,
    scope: 'session',
    name: task.name,
    kind: 'agent',
    source_session_id: task.source_session_id,
    cron: task.cron,
    timezone: task.timezone,
    spec: {
      prompt,
      ...(onBusy && { on_busy: onBusy }),
      ...(notifyOn && { notify_on: notifyOn }),
    },
    enabled: task.enabled || sessionTimerState(task, nowMs) === 'expired',
    renew: true,
  };
}

/** The request for a new timer. Throws what is wrong with the form, in the given language. */
export function buildTimerCreateRequest(
  sessionId: string,
  form: NewTimerForm,
  timezone: string,
  language: Language = 'zh',
): UpsertScheduleRequest {
  const prompt = form.prompt.trim();
  if (prompt === '') throw formError(timerPanelTexts.needPrompt, language);

  const request: UpsertScheduleRequest = {
    scope: 'session',
    name: firstCharacters(form.name?.trim() || prompt, NAME_MAX),
    kind: 'agent',
    source_session_id: sessionId,
    timezone,
    spec: { prompt },
  };

  if (form.mode === 'delay') {
    const { minutes } = form;
    if (!Number.isInteger(minutes) || minutes < 1 || minutes > MAX_DELAY_MINUTES) {
      throw formError(timerPanelTexts.badMinutes, language);
    }
    return { ...request, delay_seconds: minutes * 60 };
  }

  const cron = form.cron.trim();
  if (cron.split(/\s+/).length !== 5) throw formError(timerPanelTexts.needCron, language);
  return { ...request, cron };
}

/** The timeline's notice of what happened to a timer. */
export function timerEventText(event: TimerEventSummary): TextPair {
  const { ev } = sessionTimerTexts;
  const name = event.name ?? '';
  const why = timerReasonText(event.reason);

  switch (event.action) {
    case 'created':
    case 'updated':
    case 'renewed':
    case 'deleted':
    case 'expired':
      return formatPair(ev[event.action], { name });
    case 'skipped':
      return formatPair(ev.skipped, { name, why: event.reason ? why : DASH });
    case 'expiring':
      return formatPair(ev.expiring, { name, at: timerTimePair(event.expires_at) });
    case 'cancelled':
      return formatPair(event.reason ? ev.cancelledWhy : ev.cancelled, { name, why });
    case 'failed':
      return formatPair(ev.failed, {
        name,
        why: lookUp(failedReasonTexts, event.reason) ?? OTHER_FAILED_REASON,
      });
    default:
      return formatPair(ev.changed, { name });
  }
}

export function timerEventTone({ action }: TimerEventSummary): NoticeTone {
  return ['skipped', 'expiring', 'expired', 'failed'].includes(action) ? 'warning' : 'info';
}

/** The label of a message that a timer posted. */
export function timerTriggeredText(name: string | undefined): TextPair {
  return formatPair(sessionTimerTexts.triggered, { name: name || sessionTimerTexts.entry });
}

/** An unknown code stands for itself; no code gives an empty text. */
export function timerReasonText(code: string | undefined): TextPair {
  if (!code) return NO_TEXT;
  return lookUp(timerReasonTexts, code) ?? { zh: code, en: code };
}

export function isKnownTimerReason(code: string | undefined): boolean {
  return lookUp(timerReasonTexts, code) !== undefined;
}

/** Month, day, hour and minute, in the time zone of this computer. */
export function formatTimerTime(time: string | undefined, language: Language): string {
  const date = new Date(time ?? NaN);
  if (Number.isNaN(date.getTime())) return DASH;
  return date.toLocaleString(localeOf(language), {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    // `hour12: false` would write midnight as 24:00.
    hourCycle: 'h23',
  });
}

function timerTimePair(time: string | undefined): TextPair {
  return { zh: formatTimerTime(time, 'zh'), en: formatTimerTime(time, 'en') };
}

function formError(msg: TextPair, language: Language): ZhEnError {
  const error = new ZhEnError(msg);
  error.message = msg[language];
  return error;
}

/** Counts code points, so that no character is cut in half. */
function firstCharacters(text: string, count: number): string {
  return Array.from(text).slice(0, count).join('');
}
