import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { groupScheduleTasks, mergeScheduleLists } from './taskLists.ts';
import { timerStopsText } from './timerTexts.ts';

const NOW_MS = Date.parse('2026-12-25T08:00:00Z');
const HOUR_MS = 60 * 60_000;

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

function fakeTask(task_id: string, fields: Partial<ScheduleTask> = {}): ScheduleTask {
  return {
    ...{ task_id, name: task_id, kind: 'agent', enabled: true, timezone: 'UTC', spec: {} },
    ...fields,
  };
}

const ids = (tasks: readonly ScheduleTask[]) => tasks.map(({ task_id }) => task_id);

it('groups tasks by what happens next', () => {
  const off = { enabled: false };
  const { upcoming, paused, ended } = groupScheduleTasks(
    [
      fakeTask('late', { next_run_at: '2026-12-27T00:00:00Z' }),
      fakeTask('soon', { next_run_at: '2026-12-26T00:00:00Z' }),
      fakeTask('running now', { run_once_at: '2026-12-25T07:59:00Z' }),
      fakeTask('paused', { ...off, cron: '0 9 * * *', run_once_at: undefined }),
      fakeTask('paused ahead', { ...off, run_once_at: '2026-12-26T00:00:00Z' }),
      fakeTask('over', { ...off, run_once_at: '2026-12-20T00:00:00Z' }),
      fakeTask('just over', { ...off, run_once_at: '2026-12-25T08:00:00Z' }),
    ],
    NOW_MS,
  );
  expect([upcoming, paused, ended].map(ids)).toEqual([
    ['running now', 'soon', 'late'],
    ['paused', 'paused ahead'],
    ['just over', 'over'],
  ]);
});

it('lists each task once, in its first place and with its newest content', () => {
  const timer = { scope: 'session' } as const;
  const merged = mergeScheduleLists(
    [
      [fakeTask('a'), fakeTask('b')],
      [fakeTask('c'), fakeTask('a', { name: 'newer' })],
    ],
    [fakeTask('t', timer), fakeTask('of a project')],
  );
  expect(merged.map(({ name }) => name)).toEqual(['newer', 'b', 'c', 't']);
});

it.each([
  [0, 'Expired; renew to resume'],
  [0.5, 'Stops in 1 hour; renewable'],
  [23.5, 'Stops in 24 hours; renewable'],
  [24, 'Stops in 1 day; renewable'],
  [25, 'Stops in 2 days; renewable'],
])('tells of a timer with %s hours left: “%s”', (hours, text) => {
  const expires_at = new Date(NOW_MS + hours * HOUR_MS).toISOString();
  const timer = { scope: 'session', expires_at } as const;
  expect(timerStopsText(fakeTask('t', { ...timer, cron: '0 * * * *' }), NOW_MS)).toBe(text);
  // What runs once doesn't expire.
  expect(timerStopsText(fakeTask('t', { ...timer, run_once_at: expires_at }), NOW_MS)).toBe('');
});
