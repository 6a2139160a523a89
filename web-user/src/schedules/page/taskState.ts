import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import { isRunActive } from '../runs.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { isEndedTask } from '../taskLists.ts';
import { isExpiredTimer } from '../timerTexts.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

const MANY_FAILURES = 3;

/** So many runs in a row have failed that the service has paused the task. */
export function hasFailedOften({ enabled, consecutive_failures = 0 }: ScheduleTask): boolean {
  return !enabled && consecutive_failures >= MANY_FAILURES;
}

export interface StateChip {
  tone: 'info' | 'success' | 'neutral';
  text: TextPair;
}

export function stateChip(task: ScheduleTask, latest: ScheduleRun | undefined): StateChip {
  if (isRunActive(latest)) return { tone: 'info', text: texts.runRunning };
  if (task.enabled) return { tone: 'success', text: texts.enabled };
  return { tone: 'neutral', text: offText(task) };
}

function offText(task: ScheduleTask): TextPair {
  if (isEndedTask(task)) return texts.ended;
  if (isExpiredTimer(task)) return texts.stateExpired;
  return hasFailedOften(task) ? texts.autoPaused : commonWords.paused;
}

type RunFacts = Pick<SchedulesHost, 'planGated' | 'env' | 'subscription'> & {
  /** What the service said when it refused the last try. */
  refusal: string;
  /** It runs elsewhere, or not now. */
  skipsServer?: boolean;
};

/** Why nothing can be turned on or run now; empty when it can. */
export function runObstacle(facts: RunFacts, nowMs = serviceNow()): string {
  const { refusal, planGated, env, subscription, skipsServer = false } = facts;
  if (refusal) return refusal;
  if (planGated) return translate(texts.needPlus);
  if (!skipsServer && env?.state !== 'running') return translate(texts.envStopped);
  const { data, error } = subscription;
  if (data) return hasActiveSubscription(data, nowMs) ? '' : translate(texts.subNone);
  return translate(error === undefined ? texts.subChecking : texts.subUnknown);
}

function hasActiveSubscription({ subscription }: SubscriptionDetail, nowMs: number): boolean {
  // A date that is absent sets no end.
  const isAhead = (at: string | undefined) => !at || Date.parse(at) > nowMs;
  if (subscription?.status === 'active') return isAhead(subscription.expires_at);
  return subscription?.status === 'past_due' && isAhead(subscription.grace_until);
}
