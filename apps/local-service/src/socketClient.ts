/*
 * Holds one connection’s side of the realtime protocol without touching the socket: frames come in
 * through `receive`, the service’s notices through `hear`, and answers leave through the given
 * `send` and `close`. A `connect` frame has to succeed first, because it sets the `caller` that
 * the other frames and all notices depend on. Subscriptions then fill `sessions` and `projects`,
 * which decide what `hear` passes on.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import { errorBodyOf } from './answers.ts';
import type { Authentication, Caller } from './authentication.ts';
import { owns, projectOf, ServiceError, sessionOf, type Language } from './operation.ts';
import type { Notice, ServiceState } from './state.ts';

export interface Frame {
  type: string;
  /**
   * Comes back in the answers to `connect` and `ping`, so the client can match them.
   */
  id?: string;
  data?: Record<string, unknown>;
}

export interface SocketClientOptions {
  state: ServiceState;
  authentication: Authentication;
  language: Language;
  /** Of a browser's sign-in; a token in the `connect` frame goes first. */
  cookieToken: string | undefined;
  heartbeatMs: number;
  send: (frame: Frame) => void;
  close: (code: number) => void;
}

interface Subscription {
  session_id?: string;
  /**
   * The last event the client already has. Left out, it counts as 0.
   */
  since_seq?: number;
  project_id?: string;
}

const POLICY_VIOLATION = 1008;

/** One client's side of the realtime protocol: who it is and what it hears. */
export function createSocketClient(options: SocketClientOptions) {
  const { state, authentication, language, cookieToken, heartbeatMs, send, close } = options;
  // A session in here is heard in full; a project in the next set only brings state changes of its
  // sessions.
  const sessions = new Set<string>();
  const projects = new Set<string>();
  /** The highest seq that the client says to have received, and read, of each session. */
  const acked = new Map<string, number>();
  const read = new Map<string, number>();
  let caller: Caller | undefined;

  function receive({ type, id, data = {} }: Frame): void {
    // Has to come before the check for a caller, since this is the frame that provides one.
    if (type === 'connect') return connect(id, data.token);
    if (!caller) return refuse(new ServiceError('UNAUTHENTICATED'));

    switch (type) {
      case 'subscribe':
        for (const entry of listOf<Subscription>(data.subscriptions)) subscribe(entry, caller);
        break;
      case 'unsubscribe':
        for (const sessionId of listOf<string>(data.session_ids)) sessions.delete(sessionId);
        for (const projectId of listOf<string>(data.project_ids)) projects.delete(projectId);
        break;
      case 'ack':
        acked.set(String(data.session_id), Number(data.max_seq));
        break;
      case 'read':
        read.set(String(data.session_id), Number(data.read_seq));
        break;
      case 'ping':
        send({ type: 'pong', id, data: { t: data.t } });
        break;
      // Needs no answer, but without this case it would be reported as an unknown frame.
      case 'pong':
        break;
      default:
        // An unknown frame is reported while the connection stays open, unlike a missing sign-in.
        sendError(new ServiceError('INVALID_ARGUMENT', undefined, { frame: type }));
    }
  }

  function connect(id: string | undefined, token: unknown): void {
    try {
      // The cookie only steps in when no text was given as token. A token that is refused doesn’t
      // fall back to it.
      caller = authentication.callerOfToken(typeof token === 'string' ? token : cookieToken);
    } catch (error) {
      return refuse(error);
    }
    send({ type: 'connected', id, data: { heartbeat_interval_ms: heartbeatMs } });
  }

  function refuse(error: unknown): void {
    // The reason has to leave before the socket closes, or the client would never get it.
    sendError(error);
    close(POLICY_VIOLATION);
  }

  function subscribe(entry: Subscription, { user }: Caller): void {
    // Errors are caught per entry, so one that is refused doesn’t keep the others in the same
    // frame from being subscribed.
    try {
      if (entry.project_id) {
        projects.add(projectOf({ ...entry }, { state, user }).project_id);
      } else {
        const log = sessionOf({ ...entry }, { state, user });
        // Nothing is stored between the replay and the first live event: both happen in one go.
        replay(log.events, entry.since_seq);
        // Reached only when the session was found and replayed. Subscribing again replays again,
        // but the set holds the id once.
        sessions.add(log.session.session_id);
      }
    } catch (error) {
      sendError(error, entry.session_id);
    }
  }

  function replay(events: readonly PersistedEvent[], sinceSeq = 0): void {
    // With `since_seq` 5 and events 4, 5 and 6, only 6 is sent.
    for (const event of events) if (event.seq > sinceSeq) sendEvent(event);
  }

  function hear(notice: Notice): void {
    if (!caller) return;
    if (notice.kind === 'user') {
      const { userId, type, payload, sessionId } = notice;
      // Notices to a user need no subscription, only the right user.
      if (userId !== caller.user.user_id) return;
      sendEvent({ stream: 'user', session_id: sessionId, type, payload });
      return;
    }

    const { delivery } = notice;
    const { session } = notice.log;
    const { session_id } = session;
    if (delivery.stream === 'session_state') {
      if (!hearsStateOf(session, caller)) return;
      // The session’s new state serves as the event’s type.
      const { state: type } = delivery.session;
      sendEvent({ stream: 'session_state', session_id, type, payload: delivery.session });
    } else if (sessions.has(session_id)) {
      // Stored events are sent as they were stored; other deliveries get the session’s id added.
      sendEvent(delivery.stream === 'persisted' ? delivery.event : { ...delivery, session_id });
    }
  }

  /** Lists learn of sessions that nobody opened: those of their projects and the user's chats. */
  function hearsStateOf(session: Session, { user }: Caller): boolean {
    if (sessions.has(session.session_id) || projects.has(session.project_id ?? '')) return true;
    // A standalone chat is heard by the owner of its workspace without any subscription.
    return session.standalone === true && owns({ state, user }, session.workspace_id);
  }

  function sendEvent(event: object): void {
    // What an edit replaced is marked in history alone.
    const data = { ...event, edited_from_seq: undefined, superseded_by_seq: undefined };
    // The two undefined fields drop out when the frame is turned into JSON, and the stored event
    // keeps its own because `data` is a copy.
    send({ type: 'event', data });
  }

  function sendError(error: unknown, sessionId?: string): void {
    // Other errors aren’t meant for clients and go on to whoever called.
    if (!(error instanceof ServiceError)) throw error;
    send({ type: 'error', data: { session_id: sessionId, ...errorBodyOf(error, language) } });
  }

  // `caller` is handed out as a function because the variable changes on `connect`; its value here
  // would stay undefined.
  return { receive, hear, replay, acked, read, caller: () => caller };
}

export type SocketClient = ReturnType<typeof createSocketClient>;

/**
 * Lets a frame without the list pass as one with an empty list.
 */
function listOf<Item>(value: unknown): Item[] {
  return Array.isArray(value) ? value : [];
}
