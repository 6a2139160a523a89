import type { PersistedEvent } from '@qd/contracts/events.ts';
import { lookUp } from '../lookUp.ts';
import type { HistoryWindowInfo } from '../realtime/subscription/historyWindow.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface EventsState {
  readonly bySession: Readonly<Record<string, SessionEventLog>>;
}

/** The events of a session that the client holds, each seq once. */
export interface SessionEventLog {
  /** In pages of `PAGE_SIZE` seqs, so that adding an event copies one page and not the whole log. */
  readonly bySeq: Readonly<Record<number, EventPage>>;
  /** The highest seq held, 0 without events. */
  readonly maxSeq: number;
  readonly window?: HistoryWindowInfo;
}

/** An event stands at its seq's place within the page; places without an event are holes. */
type EventPage = readonly PersistedEvent[];

const PAGE_SIZE = 256;

const EMPTY_EVENT_LOG: SessionEventLog = { bySeq: {}, maxSeq: 0 };

export function createEventsStore(): Store<EventsState> {
  return createStore<EventsState>({ bySession: {} });
}

/** Adds the events whose seq is new and returns those, in order. A held event is never replaced. */
export function insertEvents(
  store: Store<EventsState>,
  sessionId: string,
  events: readonly PersistedEvent[],
): PersistedEvent[] {
  const log = logOf(store, sessionId);
  const added = new Map<number, PersistedEvent>();
  for (const event of events) {
    if (!hasSeq(log, event.seq) && !added.has(event.seq)) added.set(event.seq, event);
  }
  const inserted = [...added.values()].toSorted((a, b) => a.seq - b.seq);

  const last = inserted.at(-1);
  if (last) {
    const bySeq = withEvents(log.bySeq, inserted);
    setLog(store, sessionId, { ...log, bySeq, maxSeq: Math.max(log.maxSeq, last.seq) });
  }
  return inserted;
}

export function setEventWindow(
  store: Store<EventsState>,
  sessionId: string,
  { minSeq, hasMoreBefore, cutMidTurn }: HistoryWindowInfo,
): void {
  const log = logOf(store, sessionId);
  const held = log.window;
  if (
    held?.minSeq === minSeq &&
    held.hasMoreBefore === hasMoreBefore &&
    held.cutMidTurn === cutMidTurn
  ) {
    return;
  }
  setLog(store, sessionId, { ...log, window: { minSeq, hasMoreBefore, cutMidTurn } });
}

export function removeSessionEvents(store: Store<EventsState>, sessionId: string): void {
  store.setState(({ bySession }) => ({ bySession: withoutEntry(bySession, sessionId) }));
}

/** The log's events in order, as a new list. */
export function sortedEvents(log: SessionEventLog | undefined): PersistedEvent[] {
  // Number keys come in ascending order, and `flat` leaves out the holes.
  return Object.values(log?.bySeq ?? {}).flat();
}

/** The events after a seq, in order. Costs what they are, not what the log holds. */
export function eventsAfter({ bySeq, maxSeq }: SessionEventLog, seq: number): PersistedEvent[] {
  const events: PersistedEvent[] = [];
  for (let page = Math.floor(seq / PAGE_SIZE); page <= maxSeq / PAGE_SIZE; page += 1) {
    events.push(...Object.values(bySeq[page] ?? []).filter((event) => event.seq > seq));
  }
  return events;
}

export function selectEventWindow(sessionId: string) {
  return (state: EventsState): HistoryWindowInfo | undefined =>
    lookUp(state.bySession, sessionId)?.window;
}

function logOf(store: Store<EventsState>, sessionId: string): SessionEventLog {
  return lookUp(store.getState().bySession, sessionId) ?? EMPTY_EVENT_LOG;
}

function setLog(store: Store<EventsState>, sessionId: string, log: SessionEventLog): void {
  store.setState(({ bySession }) => ({ bySession: withEntry(bySession, sessionId, log) }));
}

function hasSeq({ bySeq }: SessionEventLog, seq: number): boolean {
  return bySeq[Math.floor(seq / PAGE_SIZE)]?.[seq % PAGE_SIZE] !== undefined;
}

function withEvents(
  bySeq: SessionEventLog['bySeq'],
  events: readonly PersistedEvent[],
): SessionEventLog['bySeq'] {
  const changed: Record<number, PersistedEvent[]> = {};
  for (const event of events) {
    const pageNumber = Math.floor(event.seq / PAGE_SIZE);
    const page = (changed[pageNumber] ??= bySeq[pageNumber]?.slice() ?? []);
    page[event.seq % PAGE_SIZE] = event;
  }
  return { ...bySeq, ...changed };
}
