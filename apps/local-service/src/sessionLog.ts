import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session, SessionState } from '@qd/contracts/session.ts';
import { createDrafts, type PassingEvent } from './drafts.ts';

/** What a session tells its listeners; the socket turns each into one `event` frame. */
export type Delivery =
  | { stream: 'persisted'; event: PersistedEvent }
  | ({ stream: 'ephemeral' } & PassingEvent)
  | { stream: 'session_state'; state: SessionState; session: SessionNews };

/** The whole record, or a part of it that names neither `project_id` nor `standalone`. */
export type SessionNews = Partial<Session> & Pick<Session, 'session_id'>;

/** How much of the record a change sends. Clients replace theirs by a whole one. */
export type NewsExtent = 'whole' | 'changes' | 'state';

/** One session: its record and its log of events. The only way to change either. */
export interface SessionLog {
  readonly session: Readonly<Session>;
  readonly events: readonly PersistedEvent[];
  /** The one that the next stored event takes. */
  readonly nextSeq: number;
  /** Stores an event under the next seq. */
  append: (type: string, payload: object, fields?: Partial<PersistedEvent>) => PersistedEvent;
  /** Sends an event that is not stored. */
  broadcast: (type: string, payload: object) => void;
  /** What is being written at this moment. */
  drafts: () => PassingEvent[];
  /** Changes the record, raises its revision and sends the whole of it, unless told otherwise. */
  update: (fields: Partial<Session>, extent?: NewsExtent) => void;
  /** Marks stored events as replaced by the message at `newSeq`. */
  supersede: (fromSeq: number, newSeq: number) => void;
  /** Leaves a hole in the numbering, as an edit in another place would. */
  skipSeq: () => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: (delivery: Delivery) => void) => () => void;
}

export interface SessionLogOptions {
  session: Session;
  events?: PersistedEvent[];
  /** Wall-clock time in milliseconds. */
  now: () => number;
}

export function createSessionLog(options: SessionLogOptions): SessionLog {
  const { now } = options;
  let session = options.session;
  let events = options.events ?? [];
  let lastSeq = Math.max(session.last_seq ?? 0, events.at(-1)?.seq ?? 0);
  const listeners = new Set<(delivery: Delivery) => void>();
  const drafts = createDrafts();

  function deliver(delivery: Delivery): void {
    // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
    for (const listener of [...listeners]) listener(delivery);
  }

  return {
    get session() {
      return session;
    },
    get events() {
      return events;
    },
    get nextSeq() {
      return lastSeq + 1;
    },
    append(type, payload, fields) {
      lastSeq += 1;
      const event: PersistedEvent = {
        session_id: session.session_id,
        seq: lastSeq,
        type,
        payload,
        created_at: new Date(now()).toISOString(),
        ...fields,
      };
      events.push(event);
      drafts.store({ type, payload });
      session = { ...session, last_seq: lastSeq, last_activity_at: event.created_at };
      deliver({ stream: 'persisted', event });
      return event;
    },
    broadcast(type, payload) {
      drafts.send({ type, payload });
      deliver({ stream: 'ephemeral', type, payload });
    },
    drafts: drafts.list,
    update(fields, extent = 'whole') {
      session = {
        ...session,
        ...fields,
        revision: (session.revision ?? 0) + 1,
        updated_at: new Date(now()).toISOString(),
      };
      deliver({
        stream: 'session_state',
        state: session.state,
        session: newsOf(session, fields, extent),
      });
    },
    supersede(fromSeq, newSeq) {
      events = events.map((event) =>
        event.seq >= fromSeq && event.seq < newSeq
          ? { ...event, superseded_by_seq: newSeq }
          : event,
      );
    },
    skipSeq() {
      lastSeq += 1;
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

function newsOf(session: Session, fields: Partial<Session>, extent: NewsExtent): SessionNews {
  const { session_id, state, revision, control_epoch } = session;
  const { last_seq, last_activity_at, updated_at } = session;
  const progress = { revision, control_epoch, last_seq, last_activity_at, updated_at };
  switch (extent) {
    case 'whole':
      return session;
    case 'changes':
      return { ...fields, session_id, ...progress };
    case 'state':
      return { session_id, state };
    default:
      return extent satisfies never;
  }
}
