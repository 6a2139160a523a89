import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { readApproval } from '../domain/events/agentWords.ts';
import type { SessionEvent } from '../domain/events/sessionEvent.ts';
import { lookUp } from '../lookUp.ts';
import type { TextPair } from '../text.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface ApprovalsState {
  /** The open approvals of all sessions, by approval id. */
  readonly byId: Readonly<Record<string, ApprovalEntry>>;
  /** Ids in the order in which they were asked. A session without open approvals has no entry. */
  readonly pendingBySession: Readonly<Record<string, readonly string[]>>;
  /** How many access requests of this computer wait for the user. Never 0. */
  readonly localPendingBySession: Readonly<Record<string, number>>;
  readonly localNotesBySession: Readonly<Record<string, readonly LocalNote[]>>;
}

export interface ApprovalEntry {
  readonly approvalId: string;
  readonly sessionId: string;
  readonly approval: ApprovalPayload;
  /** ISO time. */
  readonly requestedAt: string;
  /** It wasn't asked just now: the session has only caught up on it. */
  readonly isFromHistory: boolean;
  /** The user's answer is on its way. */
  readonly answering?: boolean;
}

/** What became of an access request of this computer, shown between a session's rows. */
export interface LocalNote {
  readonly id: string;
  readonly afterSeq: number;
  /** From a fixed table, so that equal notes hold the identical pair. */
  readonly msg: TextPair;
}

const NO_APPROVALS: readonly string[] = [];
const NO_NOTES: readonly LocalNote[] = [];

export function createApprovalsStore(): Store<ApprovalsState> {
  return createStore<ApprovalsState>({
    byId: {},
    pendingBySession: {},
    localPendingBySession: {},
    localNotesBySession: {},
  });
}

/**
 * Learns from a session's events, in order, which approvals were asked and which are resolved. All have just
 * happened, unless `liveSeqs` says which ones did.
 */
export function ingestApprovals(
  store: Store<ApprovalsState>,
  sessionId: string,
  events: readonly PersistedEvent[],
  liveSeqs?: ReadonlySet<number>,
): void {
  store.setState((state) => {
    let { byId } = state;
    let pending = selectPendingApprovals(sessionId)(state);

    for (const event of events as readonly SessionEvent[]) {
      if (event.type === 'approval') {
        const approvalId = event.payload?.approval_id;
        if (!event.payload || !approvalId || Object.hasOwn(byId, approvalId)) continue;
        byId = withEntry(byId, approvalId, {
          approvalId,
          sessionId,
          approval: readApproval(event.payload),
          requestedAt: event.created_at,
          isFromHistory: liveSeqs?.has(event.seq) === false,
        });
        pending = [...pending, approvalId];
      } else if (event.type === 'status' && event.payload?.status === 'approval_resolved') {
        const approvalId = event.payload.approval_id;
        if (!approvalId || !Object.hasOwn(byId, approvalId)) continue;
        byId = withoutEntry(byId, approvalId);
        pending = pending.filter((id) => id !== approvalId);
      }
    }

    const { pendingBySession } = state;
    return {
      byId,
      pendingBySession:
        pending.length > 0
          ? withEntry(pendingBySession, sessionId, pending)
          : withoutEntry(pendingBySession, sessionId),
    };
  });
}

export function clearSessionApprovals(store: Store<ApprovalsState>, sessionId: string): void {
  store.setState((state) => ({
    byId: selectPendingApprovals(sessionId)(state).reduce(withoutEntry, state.byId),
    pendingBySession: withoutEntry(state.pendingBySession, sessionId),
  }));
}

/** Marks an open approval while the user's answer is on its way. */
export function setApprovalAnswering(
  store: Store<ApprovalsState>,
  approvalId: string,
  answering: boolean,
): void {
  store.setState(({ byId }) => {
    const entry = lookUp(byId, approvalId);
    if (!entry || (entry.answering ?? false) === answering) return {};
    return { byId: { ...byId, [approvalId]: { ...entry, answering } } };
  });
}

/** Replaces the notes of all sessions. */
export function setLocalNotes(
  store: Store<ApprovalsState>,
  notesBySession: Readonly<Record<string, readonly LocalNote[]>>,
): void {
  store.setState(({ localNotesBySession: held }) => {
    const notes = Object.entries(notesBySession)
      .filter(([, list]) => list.length > 0)
      .map(([sessionId, list]) => [sessionId, heldIfEqual(lookUp(held, sessionId), list)] as const);
    return { localNotesBySession: heldIfSame(held, Object.fromEntries(notes)) };
  });
}

/** Replaces the counts of all sessions. */
export function setLocalPendingCounts(
  store: Store<ApprovalsState>,
  countBySession: Readonly<Record<string, number>>,
): void {
  store.setState(({ localPendingBySession: held }) => {
    const counts = Object.entries(countBySession).filter(([, count]) => count > 0);
    return { localPendingBySession: heldIfSame(held, Object.fromEntries(counts)) };
  });
}

export function selectPendingApprovals(sessionId: string) {
  return (state: ApprovalsState): readonly string[] =>
    lookUp(state.pendingBySession, sessionId) ?? NO_APPROVALS;
}

/** The open request by which the session's agent waits for the user at the cloud server. */
export function selectDesktopHelp(sessionId: string) {
  return (state: ApprovalsState): string | undefined =>
    selectPendingApprovals(sessionId)(state).find(
      (id) => state.byId[id]?.approval.kind === 'desktop_help',
    );
}

export function hasPendingApprovals(sessionId: string) {
  return (state: ApprovalsState): boolean => selectPendingApprovals(sessionId)(state).length > 0;
}

export function hasLocalPending(sessionId: string) {
  return (state: ApprovalsState): boolean =>
    (lookUp(state.localPendingBySession, sessionId) ?? 0) > 0;
}

export function selectLocalNotes(sessionId: string) {
  return (state: ApprovalsState): readonly LocalNote[] =>
    lookUp(state.localNotesBySession, sessionId) ?? NO_NOTES;
}

function heldIfEqual(
  held: readonly LocalNote[] | undefined,
  notes: readonly LocalNote[],
): readonly LocalNote[] {
  const isEqual =
    held?.length === notes.length &&
    held.every((note, index) => {
      const other = notes[index];
      return note.id === other?.id && note.afterSeq === other.afterSeq && note.msg === other.msg;
    });
  return isEqual ? held : notes;
}

function heldIfSame<Value>(
  held: Readonly<Record<string, Value>>,
  next: Readonly<Record<string, Value>>,
): Readonly<Record<string, Value>> {
  const keys = Object.keys(next);
  const isSame =
    keys.length === Object.keys(held).length && keys.every((key) => held[key] === next[key]);
  return isSame ? held : next;
}
