import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ScheduleRun } from '@qd/contracts/schedule.ts';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { pickLatestRun, runErrorFromEvents, runStatusText } from './runs.ts';

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

const boom = ['error', { message: ' boom ' }] as const;
const ends = (status: string) => ['status', { status }] as const;
const completed = ends('turn_completed');

it.each<[why: string, told: (readonly [type: string, payload?: object])[], error: unknown]>([
  ['the last thing is an error', [boom, completed], 'boom'],
  ['the error has a code alone', [['error', { code: 'tool_failed' }], completed], 'tool_failed'],
  ['the error says nothing', [['error', {}], completed], 'Run failed'],
  ['the user was asked in between', [boom, ['approval', {}], completed], 'boom'],
  ['the agent went on', [boom, ['tool', {}], completed], null],
  ['the error is of no weight', [['error', { code: 'plugin_skipped' }], completed], null],
  ['the turn has failed as such', [boom, ends('run_failed')], null],
  ['the turn goes on', [boom, ends('harness_ready')], undefined],
])('finds the right error when %s', (_why, told, error) => {
  const events = told.map(([type, payload], index) => ({ seq: index + 1, type, payload }));
  expect(runErrorFromEvents(events.toReversed() as PersistedEvent[])).toBe(error);
});

it.each<[run: Partial<ScheduleRun> | undefined, text: string]>([
  [undefined, 'Not run yet'],
  [{ status: 'queued' }, 'Starting'],
  [{ status: 'failed', reason: 'timeout' }, 'Failed · Timed out'],
  [{ status: 'skipped', reason: 'session_busy' }, 'Skipped · Session busy'],
  [{ status: 'failed', reason: 'The list is gone' }, 'Failed · The list is gone'],
])('shows %o as “%s”', (run, text) => {
  expect(runStatusText(run as ScheduleRun | undefined)).toBe(text);
});

it('takes the newer run, and of one run the copy in which it has ended', () => {
  const run = (run_id: string, status: ScheduleRun['status'], created_at: string) => ({
    ...{ run_id, status, created_at },
  });
  const running = run('r2', 'running', '2026-12-25T09:00');
  const done = run('r2', 'succeeded', '2026-12-25T09:00');
  const older = run('r1', 'succeeded', '2026-12-24T09:00');
  expect(pickLatestRun(done, running)).toBe(done);
  expect(pickLatestRun(running, done)).toBe(done);
  expect(pickLatestRun(running, older)).toBe(running);
  expect(pickLatestRun(older, running)).toBe(running);
  expect(pickLatestRun(undefined, older)).toBe(older);
});
