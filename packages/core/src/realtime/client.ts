import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ServerFrame, SocketError, SocketEvent } from '@qd/contracts/realtime.ts';
import { socketErrorToApiError } from '../api/errors.ts';
import { createListeners } from '../listeners.ts';
import {
  createConnection,
  type Connection,
  type ConnectionOptions,
} from './connection/connection.ts';
import type {
  ClientActivity,
  ConnectionInfo,
  ConnectionStatus,
  NetworkState,
} from './connection/connectionInfo.ts';
import { createCooldown } from './subscription/cooldown.ts';
import type { LoadedWindow, OlderPage } from './subscription/historyWindow.ts';
import {
  createSubscription,
  type HistorySource,
  type SessionSubscription,
  type SessionSubscriptionHandlers,
  type SubscriptionStart,
} from './subscription/subscription.ts';
import type { WakeReason } from './connection/wakeProbe.ts';

export interface RealtimeClientOptions extends ConnectionOptions, HistorySource {
  /** So many fruitless backfills in a row give up a hole in a session's events. */
  maxRefillAttempts?: number;
  refillDelayMs?: number;
  /** For events that don't say when they happened. */
  serviceNow: () => number;
}

/**
 * The page's one line to the service: keeps the connection, the sessions and projects followed over
 * it, and hands out what arrives. `connection` holds the first half, `subscription` the second.
 */
export class RealtimeClient {
  readonly #options: RealtimeClientOptions;
  readonly #connection: Connection;
  readonly #cooldown;
  readonly #subscriptions = new Map<string, SessionSubscription>();
  readonly #userEvents = createListeners<SocketEvent>();
  readonly #sessionStates = createListeners<SocketEvent>();
  #projects: ReadonlySet<string> = new Set();

  /** Connects at the first `open` or subscription. */
  constructor(options: RealtimeClientOptions) {
    this.#options = options;
    this.#connection = createConnection(options, {
      onConnected: () => this.#subscribeAll(),
      onFrame: (frame) => this.#receive(frame),
    });
    const { random = Math.random, runtime } = options;
    this.#cooldown = createCooldown({ scheduler: runtime.scheduler, random });
  }

  get connectionStatus(): ConnectionStatus {
    return this.#connection.info.status;
  }

  get connectionInfo(): ConnectionInfo {
    return this.#connection.info;
  }

  get clientActivity(): ClientActivity {
    return this.#connection.activity;
  }

  onStatusChange(listener: (status: ConnectionStatus) => void): () => void {
    return this.#connection.onStatusChange(listener);
  }

  onInfoChange(listener: (info: ConnectionInfo) => void): () => void {
    return this.#connection.onInfoChange(listener);
  }

  /** Events for the user; they need no subscription. */
  onUserEvent(listener: (event: SocketEvent) => void): () => void {
    return this.#userEvents.add(listener);
  }

  /** State changes of followed sessions, of followed projects and of standalone chats. */
  onAnySessionState(listener: (event: SocketEvent) => void): () => void {
    return this.#sessionStates.add(listener);
  }

  open(): void {
    this.#connection.open();
  }

  /** Disconnects for good until `open` or the next subscription. What is followed stays known. */
  close(): void {
    this.#connection.close();
    for (const subscription of this.#subscriptions.values()) subscription.pause();
  }

  /** The page or computer woke up, or the network changed: make sure that the connection lives. */
  checkAlive(reason?: WakeReason): void {
    this.#connection.checkAlive(reason);
  }

  /** The user asks for a connection now. */
  retryNow(): void {
    this.#connection.retryNow();
  }

  setNetwork(state: NetworkState): void {
    this.#connection.setNetwork(state);
  }

  setActivity(activity: ClientActivity): void {
    this.#connection.setActivity(activity);
  }

  /**
   * Follows a session from the event after `sinceSeq`. Takes the place of an earlier subscription of
   * the same session. Returns the end of the subscription; the session itself goes on.
   */
  subscribeSession(
    sessionId: string,
    sinceSeq: number,
    handlers: SessionSubscriptionHandlers,
    start: SubscriptionStart = {},
  ): () => void {
    const { runtime, maxRefillAttempts = 5, refillDelayMs = 1000 } = this.#options;
    const subscription = createSubscription({
      sessionId,
      sinceSeq,
      handlers,
      start,
      connection: this.#connection,
      history: this.#options,
      cooldown: this.#cooldown,
      scheduler: runtime.scheduler,
      maxRefillAttempts,
      refillDelayMs,
      refillMaxMs: this.#options.backoffMaxMs ?? 10_000,
    });
    this.#subscriptions.get(sessionId)?.stop();
    this.#subscriptions.set(sessionId, subscription);
    this.open();
    void subscription.fill();

    return () => {
      if (this.#subscriptions.get(sessionId) !== subscription) return;
      this.#subscriptions.delete(sessionId);
      subscription.stop();
      this.#connection.send({ type: 'unsubscribe', data: { session_ids: [sessionId] } });
    };
  }

  /** Replaces the projects whose sessions report their state. */
  subscribeProjects(projectIds: readonly string[]): void {
    const old = this.#projects;
    const projects = new Set(projectIds);
    const added = [...projects].filter((id) => !old.has(id));
    const removed = [...old].filter((id) => !projects.has(id));
    this.#projects = projects;

    if (projects.size > 0) this.open();
    if (added.length > 0) this.#announceProjects(added);
    if (removed.length > 0) {
      this.#connection.send({ type: 'unsubscribe', data: { project_ids: removed } });
    }
  }

  /** The highest seq delivered. */
  lastSeq(sessionId: string): number | undefined {
    return this.#subscriptions.get(sessionId)?.lastSeq;
  }

  historyWindow(sessionId: string): LoadedWindow | undefined {
    return this.#subscriptions.get(sessionId)?.history.loaded;
  }

  /** Loads a page of older history. Rejects when the request fails, so that the user may retry. */
  async loadOlder(sessionId: string): Promise<OlderPage> {
    const history = this.#subscriptions.get(sessionId)?.history;
    return (await history?.loadOlder()) ?? { delivered: 0, hasMoreBefore: false };
  }

  /** Loads older history down to the seq, and tells whether it reaches there. */
  async loadOlderUntil(sessionId: string, seq: number): Promise<boolean> {
    return (await this.#subscriptions.get(sessionId)?.history.loadOlderUntil(seq)) ?? false;
  }

  /** Fetches what is missing now, for instance after a conflict. Never rejects. */
  async resync(sessionId: string): Promise<void> {
    await this.#subscriptions.get(sessionId)?.fill();
  }

  /** The user has read up to the seq. */
  markRead(sessionId: string, seq: number): void {
    this.#subscriptions.get(sessionId)?.positions.markRead(seq);
  }

  #subscribeAll(): void {
    if (this.#projects.size > 0) this.#announceProjects([...this.#projects]);

    const subscriptions = [...this.#subscriptions.values()];
    const fresh = subscriptions.filter((subscription) => subscription.isNew);
    const positions = fresh.map((subscription) => subscription.positions.current);
    if (fresh.length > 0 && this.#connection.subscribe(positions)) {
      for (const subscription of fresh) subscription.positions.noteAnnounced();
    }
    for (const subscription of subscriptions) {
      if (!fresh.includes(subscription)) subscription.resume();
    }
  }

  #announceProjects(projectIds: string[]): void {
    this.#connection.subscribe(projectIds.map((id) => ({ project_id: id })));
  }

  #receive(frame: ServerFrame): void {
    if (frame.type === 'event' && frame.data) this.#dispatch(frame.data);
    if (frame.type === 'error' && frame.data) this.#reportSessionError(frame.data);
  }

  #dispatch(event: SocketEvent): void {
    if (event.stream === 'user') {
      this.#userEvents.emit(event);
      return;
    }
    if (event.stream === 'session_state') {
      this.#sessionStates.emit(event);
      return;
    }
    const subscription = this.#subscriptions.get(event.session_id ?? '');
    if (event.stream === 'ephemeral') {
      subscription?.handlers.onEphemeral?.(event);
      return;
    }
    const persisted = toPersistedEvent(event, this.#options.serviceNow);
    if (persisted) subscription?.accept(persisted);
  }

  #reportSessionError(error: SocketError): void {
    const subscription = this.#subscriptions.get(error.session_id ?? '');
    if (!subscription) return;
    subscription.handlers.onError?.(socketErrorToApiError(error));
    if (error.code === 'STALE_EPOCH') void subscription.fill();
  }
}

/** Nothing when the event has no place in the session's log. */
function toPersistedEvent(event: SocketEvent, now: () => number): PersistedEvent | undefined {
  const { session_id, seq, type, payload, created_at } = event;
  if (!session_id || typeof seq !== 'number') return undefined;
  const persisted: PersistedEvent = {
    session_id,
    seq,
    type,
    payload,
    created_at: created_at ?? new Date(now()).toISOString(),
  };
  if (event.run_id !== undefined) persisted.run_id = event.run_id;
  if (event.lease_epoch !== undefined) persisted.lease_epoch = event.lease_epoch;
  if (event.local_seq !== undefined) persisted.local_seq = event.local_seq;
  if (event.clientMsgId !== undefined) persisted.clientMsgId = event.clientMsgId;
  return persisted;
}
