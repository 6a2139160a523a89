/*
 * Tests how the approvals store follows a session's events and the local counts and notes set
 * beside them. `asked` and `resolved` build the two kinds of event that `ingestApprovals` acts on,
 * and their order decides what stays open. The last test repeats updates that change nothing and
 * expects no notification.
 */
import { expect, it, vi } from 'vitest';
import { fakeEvent } from '../testing/fixtures.ts';
import {
  clearSessionApprovals,
  createApprovalsStore,
  hasLocalPending,
  ingestApprovals,
  selectPendingApprovals,
  setApprovalAnswering,
  setLocalNotes,
  setLocalPendingCounts,
} from './approvals.ts';

const asked = (seq: number, id: string) => fakeEvent(seq, 'approval', { approval_id: id });
const resolved = (seq: number, id: string) =>
  fakeEvent(seq, 'status', { status: 'approval_resolved', approval_id: id });

it('holds the approvals that are asked and not resolved', () => {
  const store = createApprovalsStore();
  // The resolution of `c` comes before its request and finds nothing to remove, so `c` stays open.
  // The two approvals without an id are skipped, which leaves `a` and `c`.
  const events = [
    resolved(1, 'c'),
    asked(2, 'a'),
    asked(3, 'b'),
    asked(4, 'c'),
    fakeEvent(5, 'approval', {}),
    fakeEvent(6, 'approval', undefined),
    resolved(7, 'b'),
  ];
  ingestApprovals(store, 's1', events);
  ingestApprovals(store, 's1', [asked(2, 'a')]);

  expect(store.getState()).toMatchObject({
    byId: { a: { approvalId: 'a', sessionId: 's1', requestedAt: events[1]?.created_at } },
    pendingBySession: { s1: ['a', 'c'] },
  });

  ingestApprovals(store, 's1', [resolved(8, 'a'), resolved(9, 'c')]);
  expect(store.getState()).toMatchObject({ byId: {}, pendingBySession: {} });
  expect(selectPendingApprovals('s1')(store.getState())).toEqual([]);
});

it('clears one session and leaves the others', () => {
  const store = createApprovalsStore();
  ingestApprovals(store, 's1', [asked(1, 'a'), asked(2, 'b')]);
  ingestApprovals(store, 's2', [asked(1, 'c')]);
  clearSessionApprovals(store, 's1');
  expect(Object.keys(store.getState().byId)).toEqual(['c']);
  expect(store.getState().pendingBySession).toEqual({ s2: ['c'] });
});

it('tells nobody what they know already', () => {
  const store = createApprovalsStore();
  const note = { id: 'n1', afterSeq: 4, msg: { zh: '已允许', en: 'Allowed' } };
  ingestApprovals(store, 's1', [asked(1, 'a')]);
  setApprovalAnswering(store, 'a', true);
  // The zero count and the empty note list are dropped, so neither leaves an entry for its
  // session.
  setLocalPendingCounts(store, { s1: 0, s2: 2 });
  setLocalNotes(store, { s1: [note], s2: [] });
  const before = store.getState();
  expect(before).toMatchObject({
    byId: { a: { answering: true } },
    localPendingBySession: { s2: 2 },
    localNotesBySession: { s1: [note] },
  });
  expect([hasLocalPending('s1')(before), hasLocalPending('s2')(before)]).toEqual([false, true]);

  const listener = vi.fn();
  store.subscribe(listener);
  setApprovalAnswering(store, 'a', true);
  setApprovalAnswering(store, 'unknown', true);
  setLocalPendingCounts(store, { s2: 2 });
  // The copied note counts as equal because its id, seq and the identical `msg` object match; a
  // rebuilt `msg` would notify.
  setLocalNotes(store, { s1: [{ ...note }] });
  // `s2` has no approvals to clear, and its local count of 2 is left alone.
  clearSessionApprovals(store, 's2');
  expect(listener).not.toHaveBeenCalled();

  setLocalNotes(store, {});
  expect(store.getState().localNotesBySession).toEqual({});
});
