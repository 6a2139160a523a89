import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import {
  comparePinnedSessions,
  compareSessions,
  lastChangeTime,
  sortedByActivity,
} from './sessionOrder.ts';

it('puts the latest activity first, unknown times last, and pinned sessions before all', () => {
  const sessions = [
    fakeSession({ session_id: 'a' }),
    fakeSession({ session_id: 'b', last_activity_at: 'soon', pinned: true }),
    fakeSession({ session_id: 'c', created_at: '2026-01-02T00:00:00Z' }),
    // The same moment, written for another time zone.
    fakeSession({ session_id: 'd', last_activity_at: '2026-01-02T08:00:00+08:00' }),
    fakeSession({ session_id: 'e', last_activity_at: '2026-01-03T00:00:00Z', created_at: '2025' }),
  ];
  const order = (compare: typeof comparePinnedSessions) =>
    sessions.toSorted(compare).map(({ session_id }) => session_id);

  expect(order(compareSessions)).toEqual(['e', 'd', 'c', 'b', 'a']);
  expect(order(comparePinnedSessions)).toEqual(['b', 'e', 'd', 'c', 'a']);
  expect(sortedByActivity(sessions)).toEqual(sessions.toSorted(comparePinnedSessions));
});

it('takes a record that has never changed for as old as it is', () => {
  const created_at = '2026-01-02T00:00:00Z';
  const times = [{ created_at }, { created_at, updated_at: '' }, {}].map(lastChangeTime);
  expect(times).toEqual([created_at, created_at, '']);
});
