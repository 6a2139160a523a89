import { expect, it } from 'vitest';
import { fakeNotification } from '#testing/fakeNotifications.ts';
import { notificationRoute } from '../notificationRoute.ts';
import { groupNotifications, rowRoute } from './inboxRows.ts';

it.each([
  ['session:a/b', 'question', '/sessions/a%2Fb'],
  ['project:p1', 'alert', '/projects/p1'],
  ['project_env:p1:more', 'env_missing', '/projects/p1/env-setup'],
  ['schedule:t&1', 'schedule_failed', '/schedules?task=t%261'],
  ['schedule:', 'schedule_failed', '/schedules'],
  ['schedule_run:r1', 'schedule_failed', '/schedules'],
  ['workspace:w1', 'desktop_traffic', '/computer'],
  ['workspace:w1', 'alert', '/projects'],
  ['subscription:x', 'expiring', '/settings/account?anchor=billing'],
  ['session:', 'question', undefined],
  ['handoff:h1', 'handoff_failed', undefined],
  ['toString', 'alert', undefined],
  [7 as unknown as string, 'alert', undefined],
  [null as unknown as undefined, 'alert', undefined],
])('leads from %s (%s) to %s', (ref, kind, route) => {
  expect(notificationRoute({ ref, kind })).toBe(route);
});

it('makes one row of a request that is told twice, and never more than two', () => {
  const same = { ref: 'session:s1', title: 'Log in', summary: 'Shop' };
  const kinds = ['approval', 'takeover_required', 'approval', 'approval', 'takeover_required'];
  const items = kinds.map((kind, n) => fakeNotification(n, { ...same, kind }));
  items[0]!.read_at = 'then';
  items.push(fakeNotification(5, { kind: 'takeover_required', ...same, title: ' ' }));
  const rows = groupNotifications(items);
  expect(rows.map(({ ids, unreadIds }) => [ids.length, unreadIds.length])).toEqual([
    [2, 1],
    [1, 1],
    [2, 2],
    [1, 1],
  ]);
});

it('opens nothing for what only the desktop app can solve', () => {
  const head = fakeNotification(1, { kind: 'sync_conflict', ref: 'sync_conflict:c1' });
  expect(rowRoute({ head })).toBeUndefined();
});
