import { selectPendingApprovals, ingestApprovals } from '@qd/core/stores/approvals.ts';
import { insertEvents } from '@qd/core/stores/events.ts';
import { createStores, type AppStores } from '@qd/core/stores/index.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import { fakeEvent, fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import {
  clearSessionStores,
  markSessionOpen,
  releaseSession,
  syncedSessions,
} from './sessionMemory.ts';

function openWithEvents(stores: AppStores, sessionId: string): void {
  markSessionOpen(stores, sessionId);
  insertEvents(stores.events, sessionId, [fakeEvent(1, 'message', {})]);
  setSessionRows(stores.rows, sessionId, []);
  syncedSessions(stores).add(sessionId);
}

const heldIds = ({ events, rows }: AppStores) => {
  expect(Object.keys(rows.getState().bySession)).toEqual(Object.keys(events.getState().bySession));
  return Object.keys(events.getState().bySession);
};

it('keeps the sessions that are open and the ten closed last', () => {
  const stores = createStores();
  const ids = Array.from({ length: 12 }, (_, index) => `s${index}`);
  for (const id of ids) openWithEvents(stores, id);
  markSessionOpen(stores, 's0');

  for (const id of ids) releaseSession(stores, id);
  expect(heldIds(stores)).toEqual(ids.filter((id) => id !== 's1'));

  // Opened again, it is no longer the oldest of the closed ones.
  markSessionOpen(stores, 's2');
  releaseSession(stores, 's2');
  releaseSession(stores, 's0');
  expect(heldIds(stores)).not.toContain('s3');
  expect(heldIds(stores)).toContain('s2');
  expect([...syncedSessions(stores)].toSorted()).toEqual(heldIds(stores).toSorted());
});

it('forgets everything for another user, but not which views are open', () => {
  const stores = createStores();
  openWithEvents(stores, 's1');
  stores.sessions.upsertSessions([fakeSession()]);
  stores.streaming.setState({ queueBySession: { s2: { items: [] } } });
  ingestApprovals(stores.approvals, 's3', [fakeEvent(1, 'approval', { approval_id: 'a1' })]);

  clearSessionStores(stores);
  expect(heldIds(stores)).toEqual([]);
  expect(syncedSessions(stores).size).toBe(0);
  expect(stores.sessions.getState()).toMatchObject({ byId: new Map(), ids: [] });
  expect(stores.streaming.getState().queueBySession).toEqual({});
  expect(selectPendingApprovals('s3')(stores.approvals.getState())).toEqual([]);

  // The view of s1 still counts: ten others may close before it does.
  for (let index = 0; index < 11; index += 1) {
    openWithEvents(stores, `t${index}`);
    releaseSession(stores, `t${index}`);
  }
  releaseSession(stores, 's1');
  expect(heldIds(stores)).not.toContain('t0');
});
