import type { PersistedEvent } from '@qd/contracts/events.ts';
import type {
  ClientFrame,
  ServerFrame,
  SocketEvent,
  WsProject,
  WsSession,
} from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import { errorBodyOf } from '../http/answers.ts';
import { readNewsOf } from '../notifications.ts';
import {
  owns,
  projectOf,
  ServiceError,
  sessionOf,
  type Language,
  type Owner,
} from '../operation.ts';
import type { Authentication, Caller } from '../signIn/authentication.ts';
import type { Notice, ServiceState } from '../state.ts';

export interface SocketClientOptions {
  state: ServiceState;
  authentication: Authentication;
  language: Language;
  /** Of a browser's sign-in; a token in the `connect` frame goes first. */
  cookieToken: string | undefined;
  heartbeatMs: number;
  send: (frame: ServerFrame) => void;
  close: (code: number) => void;
}

const POLICY_VIOLATION = 1008;

/** One client's side of the realtime protocol: who it is and what it hears. */
export function createSocketClient(options: SocketClientOptions) {
  const { state, authentication, language, cookieToken, heartbeatMs, send, close } = options;
  const sessions = new Set<string>();
  const projects = new Set<string>();
  /** The highest seq that the client says to have received, and read, of each session. */
  const acked = new Map<string, number>();
  const read = new Map<string, number>();
  let caller: Caller | undefined;

  /** Fails with a `ServiceError` when the frame asks for what the client can't have. */
  function receive(frame: ClientFrame): void {
    if (frame.type === 'connect') return connect(frame.data.token);
    if (!caller) return refuse(new ServiceError('UNAUTHENTICATED'));

    switch (frame.type) {
      case 'subscribe':
        for (const entry of frame.data.subscriptions)
          subscribe(entry, { state, user: caller.user });
        break;
      case 'unsubscribe':
        if ('session_ids' in frame.data)
          frame.data.session_ids.forEach((id) => sessions.delete(id));
        else frame.data.project_ids.forEach((id) => projects.delete(id));
        break;
      case 'ack':
        acked.set(frame.data.session_id, frame.data.max_seq);
        break;
      case 'read':
        read.set(frame.data.session_id, frame.data.read_seq);
        readNewsOf(frame.data, { state, userId: caller.user.user_id });
        break;
      case 'ping':
        send({ type: 'pong' });
        break;
      case 'pong':
        break;
      default:
        throw new ServiceError('INVALID_ARGUMENT', undefined, { frame: frame satisfies never });
    }
  }

  function connect(token = cookieToken): void {
    try {
      const newcomer = authentication.callerOfToken(token);
      authentication.requireDevice(newcomer);
      caller = newcomer;
    } catch (error) {
      return refuse(error);
    }
    send({ type: 'connected', data: { heartbeat_interval_ms: heartbeatMs } });
  }

  /** The client refreshes its sign-in and comes back. */
  function refuse(error: unknown): void {
    sendError(error);
    close(POLICY_VIOLATION);
  }

  function subscribe(entry: WsSession | WsProject, owner: Owner): void {
    try {
      if ('project_id' in entry) {
        projects.add(projectOf({ ...entry }, owner).project_id);
      } else {
        // Nothing is stored between the replay and the first live event: both happen in one go.
        const { session_id } = entry;
        const log = sessionOf({ ...entry }, owner);
        replay(log.events, entry.since_seq);
        for (const draft of log.drafts()) sendEvent({ stream: 'ephemeral', session_id, ...draft });
        sessions.add(session_id);
      }
    } catch (error) {
      sendError(error, 'session_id' in entry ? entry.session_id : undefined);
    }
  }

  function replay(events: readonly PersistedEvent[], sinceSeq: number): void {
    for (const event of events) if (event.seq > sinceSeq) sendPersisted(event);
  }

  function hear(notice: Notice): void {
    if (!caller) return;
    if (notice.kind === 'user') {
      const { userId, type, payload, sessionId: session_id } = notice;
      if (userId === caller.user.user_id) sendEvent({ stream: 'user', session_id, type, payload });
      return;
    }

    const { delivery } = notice;
    const { session } = notice.log;
    const { session_id } = session;
    if (delivery.stream === 'session_state') {
      const { stream, state: type, session: payload } = delivery;
      if (hearsStateOf(session, caller)) sendEvent({ stream, session_id, type, payload });
    } else if (sessions.has(session_id)) {
      if (delivery.stream === 'persisted') sendPersisted(delivery.event);
      else sendEvent({ ...delivery, session_id });
    }
  }

  /** Lists learn of sessions that nobody opened: those of their projects and the user's chats. */
  function hearsStateOf(session: Session, { user }: Caller): boolean {
    if (sessions.has(session.session_id) || projects.has(session.project_id ?? '')) return true;
    return session.standalone === true && owns({ state, user }, session.workspace_id);
  }

  /** Only history carries the marks of an edit. */
  function sendPersisted(stored: PersistedEvent): void {
    const { edited_from_seq: _edited, superseded_by_seq: _replaced, ...event } = stored;
    sendEvent(event);
  }

  function sendEvent(data: SocketEvent): void {
    send({ type: 'event', data });
  }

  function sendError(error: unknown, sessionId?: string): void {
    if (!(error instanceof ServiceError)) throw error;
    send({ type: 'error', data: { session_id: sessionId, ...errorBodyOf(error, language) } });
  }

  return {
    receive,
    hear,
    replay,
    sendError,
    acked,
    read,
    caller: () => caller,
    follows: (sessionId: string) => sessions.has(sessionId),
  };
}

export type SocketClient = ReturnType<typeof createSocketClient>;
