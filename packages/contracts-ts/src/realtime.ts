import type { PersistedEvent } from './events.ts';

/**
 * What crosses the realtime socket: JSON objects in text messages. The client opens with `connect`
 * and may send the rest once the service has answered `connected`.
 */
export type SocketFrame = ClientFrame | ServerFrame;

export type ClientFrame =
  | { type: 'connect'; id: string; data: WsConnect }
  /** Holds either sessions or projects, never both. */
  | { type: 'subscribe'; id: string; data: { subscriptions: WsSession[] | WsProject[] } }
  | { type: 'unsubscribe'; data: { session_ids: string[] } | { project_ids: string[] } }
  | { type: 'ack'; data: WsAck }
  | { type: 'read'; data: WsRead }
  | { type: 'ping'; data: { t: number } }
  | { type: 'pong'; id?: string; data: { t: number } };

export interface WsConnect {
  /** Absent when a cookie signs the user in. */
  token?: string;
  device_id: string;
  client_version: string;
}

export interface WsSession {
  session_id: string;
  /** The service sends every later event of the session. */
  since_seq: number;
}

export interface WsProject {
  project_id: string;
}

/** Everything up to `max_seq` has arrived. */
export interface WsAck {
  session_id: string;
  max_seq: number;
}

/** The user has read up to `read_seq`. */
export interface WsRead {
  session_id: string;
  read_seq: number;
}

export type ServerFrame =
  | { type: 'connected'; data?: { heartbeat_interval_ms?: number } }
  | { type: 'event'; data?: SocketEvent }
  | { type: 'error'; data?: SocketError }
  | { type: 'ping'; id?: string }
  | { type: 'pong' };

export interface SocketEvent<Payload = unknown> {
  /**
   * `user`: for the user, needs no subscription. `session_state`: a session's record changed.
   * `ephemeral`: streamed, without `seq`, never sent again. Otherwise an event of the session's log.
   */
  stream?: 'user' | 'session_state' | 'ephemeral' | (string & {});
  /** May be missing on user events only. */
  session_id?: string;
  seq?: number;
  /** The kind of event; on session states the new state. */
  type: string;
  payload: Payload;
  created_at?: string;
  run_id?: string;
  lease_epoch?: number;
  local_seq?: number;
  clientMsgId?: string;
}

/** Concerns one session's subscription, or without a `session_id` the connection. */
export interface SocketError {
  /** As a rule one of `ErrorCode`. */
  code: string;
  message?: string;
  details?: Record<string, unknown>;
  session_id?: string;
}

export type FetchMessagesRequest = {
  session_id: string;
  limit?: number;
  /** Events that an edit has replaced come too. */
  include_superseded?: boolean;
} & ({ since_seq: number } | HistoryWindowRequest);

/** Picks a page before known history. */
export type HistoryWindowRequest = { tail: true } | { before_seq: number };

/** A page of a session's log. Its events may come in any order. */
export interface FetchMessagesResponse {
  messages: PersistedEvent[];
  /** More events follow this page. */
  has_more: boolean;
  /** Older events exist. Absent when the service answered with an ordinary page from the start. */
  has_more_before?: boolean;
  /** The lowest seq that the page covers: the cursor of the next older page. */
  min_seq?: number;
  /** The highest seq that a tail window covers. */
  window_max_seq?: number;
  /** The highest seq of the session. */
  max_seq?: number;
  cut_mid_turn?: boolean;
}
