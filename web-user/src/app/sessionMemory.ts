import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { onePer } from '@qd/core/onePer.ts';
import { clearSessionApprovals } from '@qd/core/stores/approvals.ts';
import { removeSessionEvents } from '@qd/core/stores/events.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { removeSessionRows } from '@qd/core/stores/rows.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { removeSessionStreaming } from '@qd/core/stores/streaming.ts';
import { removeSessionSubagents } from '@qd/core/stores/subagents.ts';
import { clearSessionTitles } from './sessions/sessionTitles.ts';

// The stores keep what open sessions and the few closed last have shown, so that these open at once.
// Everything older is dropped, and loaded again when it is needed.

const CLOSED_SESSIONS_KEPT = 10;

/** The user's answers to requests of a session, by approval id. */
type SessionAnswers = ReadonlyMap<string, LocalAnswer>;

interface AnswersState {
  readonly bySession: Readonly<Record<string, SessionAnswers>>;
}

const NO_ANSWERS: SessionAnswers = new Map();

interface SessionMemory {
  /** How many views show a session. */
  readonly openCounts: Map<string, number>;
  /** Sessions without a view, the one closed first at the front. */
  readonly closed: Set<string>;
  readonly synced: Set<string>;
  readonly answers: Store<AnswersState>;
}

const memoryOf = onePer((_stores: AppStores): SessionMemory => ({
  openCounts: new Map(),
  closed: new Set(),
  synced: new Set(),
  answers: createStore({ bySession: {} }),
}));

/** A view shows the session from now on. */
export function markSessionOpen(stores: AppStores, sessionId: string): void {
  const { openCounts, closed } = memoryOf(stores);
  openCounts.set(sessionId, (openCounts.get(sessionId) ?? 0) + 1);
  closed.delete(sessionId);
}

export function isSessionOpen(stores: AppStores, sessionId: string): boolean {
  return memoryOf(stores).openCounts.has(sessionId);
}

/** A view has closed. The last one of a session makes it a closed session. */
export function releaseSession(stores: AppStores, sessionId: string): void {
  const { openCounts, closed, synced } = memoryOf(stores);
  const left = (openCounts.get(sessionId) ?? 1) - 1;
  if (left > 0) {
    openCounts.set(sessionId, left);
    return;
  }
  openCounts.delete(sessionId);
  closed.add(sessionId);

  for (const oldest of [...closed].slice(0, -CLOSED_SESSIONS_KEPT)) {
    closed.delete(oldest);
    synced.delete(oldest);
    removeSessionData(stores, oldest);
  }
}

/** The sessions whose whole log stands in the stores, up to the moment when their last view closed. */
export function syncedSessions(stores: AppStores): Set<string> {
  return memoryOf(stores).synced;
}

/**
 * Answers outlive the view in which they were given: the service may take a while to accept them.
 * Only the answerer of `#session/approvals` writes here.
 */
export function sessionAnswers(stores: AppStores): Store<AnswersState> {
  return memoryOf(stores).answers;
}

export function selectSessionAnswers(sessionId: string) {
  return ({ bySession }: AnswersState): SessionAnswers =>
    lookUp(bySession, sessionId) ?? NO_ANSWERS;
}

export function selectAnswer(sessionId: string, approvalId: string) {
  return (state: AnswersState): LocalAnswer | undefined =>
    selectSessionAnswers(sessionId)(state).get(approvalId);
}

/** Forgets every session, as for another user. Views that are open stay counted. */
export function clearSessionStores(stores: AppStores): void {
  const { closed, synced, answers } = memoryOf(stores);
  clearSessionTitles(stores);
  closed.clear();
  synced.clear();
  answers.setState({ bySession: {} });
  stores.sessions.clear();

  const held = [
    stores.events.getState().bySession,
    stores.rows.getState().bySession,
    stores.subagents.getState().bySession,
    stores.streaming.getState().bySession,
    stores.streaming.getState().queueBySession,
    stores.approvals.getState().pendingBySession,
  ];
  for (const sessionId of new Set(held.flatMap((bySession) => Object.keys(bySession)))) {
    removeSessionData(stores, sessionId);
    clearSessionApprovals(stores.approvals, sessionId);
  }
}

/** Leaves the session's record, which lists show, and its approvals, which end with its sync. */
function removeSessionData(stores: AppStores, sessionId: string): void {
  removeSessionEvents(stores.events, sessionId);
  removeSessionRows(stores.rows, sessionId);
  removeSessionSubagents(stores.subagents, sessionId);
  removeSessionStreaming(stores.streaming, sessionId);
}
