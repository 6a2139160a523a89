import { serviceNow } from '@qd/browser/serviceClock.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { StepRecord } from '@qd/core/domain/fold/timelineItem.ts';
import type { TurnEnd } from '@qd/core/domain/events/turnEnd.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';

export type TurnPhase = 'run' | 'wait' | 'stop' | 'pause' | 'fail' | 'done';

/** A request to the user, from when it was raised to when it was answered. */
export interface TurnApproval {
  at?: string;
  resolved: boolean;
  resolvedAt?: string;
}

export interface TurnTimes {
  startAt?: string;
  endAt?: string;
  /** Known once the turn has finished. */
  durationMs?: number;
  approvals: readonly TurnApproval[];
}

export function turnPhase(
  active: boolean,
  end: TurnEnd | undefined,
  approvals: readonly Pick<TurnApproval, 'resolved'>[],
): TurnPhase {
  if (active) return approvals.some(({ resolved }) => !resolved) ? 'wait' : 'run';
  switch (end) {
    case 'stop':
    case 'interrupt':
      return 'stop';
    case 'pause':
    case 'fail':
    case 'done':
      return end;
    // The work went on in the next one, or nothing tells how it ended.
    case 'steer':
    case undefined:
      return 'done';
    default:
      return end satisfies never;
  }
}

/** How long the agent has worked: the time in which a request waited for the user doesn't count. */
export function turnDurationMs(
  { startAt, endAt, durationMs, approvals }: TurnTimes,
  phase: TurnPhase,
  nowMs = serviceNow(),
): number | undefined {
  if (phase === 'done' && durationMs !== undefined) return durationMs;
  const startMs = parseTimeMs(startAt);
  if (startMs === undefined) return undefined;

  const isActive = phase === 'run' || phase === 'wait';
  const open = approvals.find(({ resolved, at }) => !resolved && parseTimeMs(at) !== undefined);
  const endMs =
    (phase === 'wait' ? parseTimeMs(open?.at) : undefined) ??
    (isActive ? nowMs : (parseTimeMs(endAt) ?? nowMs));
  const others = approvals.filter((approval) => approval !== open);
  return Math.max(0, endMs - startMs - approvalWaitMs(others, endMs));
}

/** For how long, up to a moment, at least one request was waiting for the user. */
function approvalWaitMs(approvals: readonly TurnApproval[], untilMs: number): number {
  const waits = approvals
    .flatMap(({ at, resolved, resolvedAt }) => {
      const fromMs = parseTimeMs(at);
      if (fromMs === undefined) return [];
      const toMs = resolved ? (parseTimeMs(resolvedAt) ?? fromMs) : untilMs;
      return [{ fromMs, toMs: Math.min(toMs, untilMs) }];
    })
    .toSorted((a, b) => a.fromMs - b.fromMs);

  let totalMs = 0;
  let countedToMs = -Infinity;
  for (const { fromMs, toMs } of waits) {
    // An agent may ask several things at once.
    totalMs += Math.max(0, toMs - Math.max(fromMs, countedToMs));
    countedToMs = Math.max(countedToMs, toMs);
  }
  return totalMs;
}

/** Whole seconds, at least one, and never hours. */
export function durationText(ms: number): TextPair {
  const total = Math.max(1, Math.round(ms / 1000));
  const minutes = Math.floor(total / 60);
  const seconds = total % 60;
  return minutes > 0
    ? { zh: `${minutes} 分 ${seconds} 秒`, en: `${minutes}m ${seconds}s` }
    : { zh: `${seconds} 秒`, en: `${seconds}s` };
}

const turnStatusTexts: Readonly<Record<TurnPhase, TextPair>> = {
  run: { zh: '正在处理', en: 'Working' },
  wait: { zh: '等你确认', en: 'Waiting for you' },
  stop: { zh: '已停止', en: 'Stopped' },
  pause: { zh: '已暂停', en: 'Paused' },
  fail: { zh: '未完成', en: 'Failed' },
  done: { zh: '已处理', en: 'Done' },
};

const timedTexts: Readonly<Record<TurnPhase, TextPair>> = {
  run: { zh: '正在处理 {d}', en: 'Working for {d}' },
  wait: { zh: '等你确认 · 已处理 {d}', en: 'Waiting for you · Worked for {d}' },
  stop: { zh: '已停止 · 处理了 {d}', en: 'Stopped · Worked for {d}' },
  pause: { zh: '已暂停 · 处理了 {d}', en: 'Paused · Worked for {d}' },
  fail: { zh: '未完成 · 处理了 {d}', en: 'Failed · Worked for {d}' },
  done: { zh: '已处理 {d}', en: 'Worked for {d}' },
};

/** The head of a turn, with its working time where that is known. */
export function turnStatusText(phase: TurnPhase, ms?: number): TextPair {
  if (ms === undefined) return turnStatusTexts[phase];
  return formatPair(timedTexts[phase], { d: durationText(ms) });
}

export type StepResult = { text: string } | { add: number; del: number };

/** What a finished step has to show for itself. */
export function runResultSummary(
  step: Pick<StepRecord, 'status' | 'result_text' | 'added' | 'removed'> | undefined,
): StepResult | null {
  if (!step || step.status === 'running') return null;
  const { result_text, added, removed } = step;
  if (result_text) return { text: result_text };
  if (added === undefined && removed === undefined) return null;
  return { add: added ?? 0, del: removed ?? 0 };
}

export const INTERRUPTED_TEXT: TextPair = { zh: '已中断', en: 'Interrupted' };

/** Of a turn or a tool call. */
export function isInterrupted({ interrupted }: { interrupted?: boolean }): boolean {
  return interrupted === true;
}
