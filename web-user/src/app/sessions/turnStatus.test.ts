/*
 * Follows a turn from its phase to the time worked and the line that shows both, then the summary
 * of a single step. Times are seconds after a start at zero, which keeps the sums easy to check by
 * hand.
 */
import { describe, expect, it } from 'vitest';
import {
  durationText,
  runResultSummary,
  turnDurationMs,
  turnPhase,
  turnStatusText,
  type TurnApproval,
  type TurnPhase,
} from './turnStatus.ts';

/** So many seconds after the turn began. */
const at = (seconds: number) => new Date(seconds * 1000).toISOString();
/**
 * Without `to` the request is still open.
 */
const asked = (from: number, to?: number): TurnApproval => ({
  at: at(from),
  resolved: to !== undefined,
  resolvedAt: to === undefined ? undefined : at(to),
});

describe('turnDurationMs', () => {
  // Now is second 100 and the recorded end second 60, so a running turn counts to 100 and a
  // stopped one to 60. In the overlapping case 10–30 gives 20 seconds, 20–40 adds 10 and 25–26
  // nothing: 100 − 30 = 70. With a request open since 50, the wait of 10–90 is cut at 50, which
  // leaves 50 − 40 = 10.
  it.each<[string, TurnPhase, TurnApproval[], number]>([
    ['runs on', 'run', [], 100],
    ['leaves out an answered request', 'run', [asked(10, 30)], 80],
    [
      'counts requests of the same time once',
      'run',
      [asked(20, 40), asked(10, 30), asked(25, 26)],
      70,
    ],
    ['stands still at the open request', 'wait', [asked(10, 30), asked(50)], 30],
    ['leaves out no more than passed before it', 'wait', [asked(10, 90), asked(50)], 10],
    ['ends with the turn', 'stop', [asked(10, 30)], 40],
  ])('%s', (_promise, phase, approvals, seconds) => {
    const turn = { startAt: at(0), endAt: at(60), approvals };
    expect(turnDurationMs(turn, phase, 100_000)).toBe(seconds * 1000);
  });

  it('takes the service’s own figure for a finished turn, and knows none without a start', () => {
    expect(turnDurationMs({ durationMs: 5, approvals: [] }, 'done')).toBe(5);
    // A failed turn doesn't use the given figure, so it needs a start.
    expect(turnDurationMs({ durationMs: 5, approvals: [] }, 'fail')).toBeUndefined();
  });
});

// Zero is raised to one second. 3599.5 seconds round to 3600 before the split, which gives 60
// minutes rather than "59m 60s".
it.each([
  [0, '1s'],
  [61_000, '1m 1s'],
  [3_599_500, '60m 0s'],
])('writes %i ms as %s', (ms, text) => {
  expect(durationText(ms).en).toBe(text);
});

it('names the phase, with the time worked where it is known', () => {
  expect(turnPhase(true, undefined, [asked(1, 2), asked(3)])).toBe('wait');
  // Once the turn is no longer active, an open request doesn't make it wait.
  expect(turnPhase(false, 'interrupt', [asked(3)])).toBe('stop');
  expect(turnPhase(false, 'steer', [])).toBe('done');
  expect(turnStatusText('wait', 61_000)).toEqual({
    zh: '等你确认 · 已处理 1 分 1 秒',
    en: 'Waiting for you · Worked for 1m 1s',
  });
  expect(turnStatusText('fail').en).toBe('Failed');
});

it('sums up a step by its own words, else by its changed lines, once it has ended', () => {
  expect(runResultSummary({ status: 'running', result_text: 'ok' })).toBeNull();
  expect(runResultSummary({ result_text: '12 passed', added: 3 })).toEqual({ text: '12 passed' });
  // One known count is enough, and the other becomes 0. With neither there is no summary.
  expect(runResultSummary({ removed: 3 })).toEqual({ add: 0, del: 3 });
  expect(runResultSummary({})).toBeNull();
});
