/*
 * Drives a single link to the service through one phase variable. A failed token, a socket that
 * can't be had and a lost link all end in `retryAfter`, which asks the backoff for a delay and
 * sets a timer that leads back to `connect`. Signals from outside, such as a wake-up or a network
 * change, cut that wait short, replace it, or question the link that is up. Frames go out only
 * after a complete handshake; incoming ones go to the owner, except errors that name no session,
 * which are handled here. Changes of phase are published on the info board.
 */
import type {
  ClientFrame,
  ServerFrame,
  SocketError,
  WsProject,
  WsSession,
} from '@qd/contracts/realtime.ts';
import type { CoreRuntime, TimerHandle } from '../runtime.ts';
import { withTimeout } from '../timeout.ts';
import { createBackoff, type Loss } from './backoff.ts';
import {
  createInfoBoard,
  type ClientActivity,
  type ConnectionStatus,
  type DropReason,
  type InfoBoard,
  type NetworkState,
  type RealtimeMetric,
} from './connectionInfo.ts';
import { createLink, type Link, type SocketClose } from './link.ts';
import { RECONNECT_POLICY } from './reconnect.ts';
import type { WakeReason } from './wakeProbe.ts';

/** So many refusals in a row mean that this client will never be let in. */
const STALE_EPOCH_LIMIT = 5;
/** A handshake older than this did not survive the wake-up that asks about it. */
const STUCK_HANDSHAKE_MS = 2000;

/** Worth an immediate attempt even while the network is reported offline. */
const STRONG_REASONS: readonly unknown[] = ['retry', 'online', 'foreground-long', 'resume'];
/**
 * Grounds to throw away a handshake that is still under way once it is older than
 * `STUCK_HANDSHAKE_MS`. Other reasons, such as `foreground`, leave it to its own timeout.
 */
const ABANDONING_REASONS: readonly unknown[] = [
  'foreground-long',
  'resume',
  'network-changed',
  'retry',
];

export interface ConnectionOptions {
  runtime: Pick<CoreRuntime, 'socket' | 'scheduler'>;
  url: string;
  /** The access token. Nothing when a cookie signs the user in. */
  token: () => string | null | undefined | Promise<string | null | undefined>;
  deviceId: string;
  clientVersion: string;
  /** Whether the service answers over HTTP. Tells a dead socket from a dead network. */
  checkHost?: () => Promise<boolean>;
  onMetric?: (metric: RealtimeMetric) => void;
  /** Receives the errors that concern no session. */
  onConnectionError?: (error: SocketError) => void;
  reportActivity?: (activity: ClientActivity) => void;
  /** Draws from [0, 1). */
  random?: () => number;
  /** Wall-clock time in milliseconds. */
  wallNow?: () => number;
  /** Heartbeat period until the service names one. */
  defaultHeartbeatMs?: number;
  /** How long a connection must stay up before earlier failures are forgotten. */
  stableAfterMs?: number;
  /**
   * Applies twice in one attempt: to the wait for the token and then, counted afresh, to the
   * handshake. With 10,000 an attempt may take up to 20 seconds.
   */
  handshakeTimeoutMs?: number;
  /**
   * Used only by a `checkAlive` without a reason; a probe with a reason gets no limit from here.
   */
  probeTimeoutMs?: number;
  firstLossDelayMs?: number;
  backoffBaseMs?: number;
  backoffMaxMs?: number;
  /**
   * The backoff raises this to `backoffMaxMs` when it is smaller.
   */
  backgroundBackoffMaxMs?: number;
}

export interface ConnectionOwner {
  /** After every completed handshake. */
  onConnected: () => void;
  /**
   * Gets no error whose data names no session; `onConnectionError` receives those.
   */
  onFrame: (frame: ServerFrame) => void;
}

export interface Connection extends Omit<InfoBoard, 'publish'> {
  readonly activity: ClientActivity;
  /** Rises with every completed handshake; undefined while there is no connection. */
  readonly liveId: number | undefined;
  open: () => void;
  /** Stops for good until `open`. */
  close: () => void;
  /** False when there is no connection to take the frame. */
  send: (frame: ClientFrame) => boolean;
  subscribe: (subscriptions: WsSession[] | WsProject[]) => boolean;
  checkAlive: (reason?: WakeReason) => void;
  retryNow: () => void;
  setNetwork: (state: NetworkState) => void;
  setActivity: (activity: ClientActivity) => void;
}

/**
 * A timer exists only while waiting. The `link` phase covers both the handshake and the live
 * connection, and `link.connectedAt` tells them apart. `isPaused` marks a wait set while offline,
 * which weak wake reasons may not cut short.
 */
type Phase =
  | { name: 'closed' }
  | { name: 'token' }
  | { name: 'link'; link: Link; startedAt: number; startedAtWall: number }
  | { name: 'waiting'; timer: TimerHandle; retryAt: number; isPaused: boolean };

/**
 * Keeps one link to the service up, for as long as the client is open.
 *
 *   closed → token → link → waiting
 *              ↑                │
 *              └────────────────┘
 */
export function createConnection(options: ConnectionOptions, owner: ConnectionOwner): Connection {
  const { scheduler } = options.runtime;
  const { handshakeTimeoutMs = 10_000, random = Math.random, wallNow = Date.now } = options;
  const backoff = createBackoff({
    random,
    baseMs: options.backoffBaseMs ?? 1000,
    maxMs: options.backoffMaxMs ?? RECONNECT_POLICY.maxMs,
    backgroundMaxMs: options.backgroundBackoffMaxMs ?? 60_000,
    firstLossDelayMs: options.firstLossDelayMs ?? 250,
  });

  let phase: Phase = { name: 'closed' };
  let network: NetworkState = 'unknown';
  let activity: ClientActivity = { visible: true };
  let lastDrop: DropReason | null = null;
  const board = createInfoBoard();

  let heartbeatMs = options.defaultHeartbeatMs ?? 25_000;
  /** Survives closing and opening: only a stable connection proves that the client is welcome. */
  let staleStreak = 0;
  let downSince: number | undefined;
  /** What woke the client to the attempt under way. */
  let wakeReason: WakeReason | undefined;
  let handshakeCount = 0;
  let lastFrameId = 0;

  // Does nothing in any other phase, so callers may repeat it freely; it does not cut a wait
  // short.
  function open(): void {
    if (phase.name === 'closed') void connect();
  }

  // The fields are cleared before `enter`, because `enter` publishes. The backoff's count stays as
  // it is, so closing and reopening does not wipe out earlier failures.
  function close(): void {
    if (phase.name === 'link') phase.link.close(1000, 'client closed');
    lastDrop = null;
    downSince = undefined;
    wakeReason = undefined;
    backoff.endRestartWindow();
    enter({ name: 'closed' });
  }

  async function connect(): Promise<void> {
    // The object itself identifies this attempt. If the client is closed, or closed and reopened,
    // during the await, `phase` holds another object, and the late token or failure is ignored.
    const attempt: Phase = { name: 'token' };
    // Keeps the start of the outage across failed attempts, so that `elapsedMs` covers all of it
    // and not just the last try.
    downSince ??= scheduler.now();
    enter(attempt);

    let token: string | null | undefined;
    try {
      const timeoutError = () => new Error('token timeout');
      // `options.token()` is called inside the `try`, so a synchronous throw counts as a failed
      // token too.
      token = await withTimeout(scheduler, options.token(), handshakeTimeoutMs, timeoutError);
    } catch {
      // The owner of the sign-in reports its failures itself.
      if (phase !== attempt) return;
      lastDrop = 'token';
      retryAfter({ wasLive: false });
      return;
    }
    if (phase === attempt) openLink(token);
  }

  function openLink(token: string | null | undefined): void {
    const link = createLink({
      socket: options.runtime.socket,
      scheduler,
      checkHost: options.checkHost,
      handshakeTimeoutMs,
      heartbeatMs,
      stableAfterMs: options.stableAfterMs ?? 30_000,
      owner: {
        onConnected: () => onConnected(link),
        onStable() {
          backoff.reset();
          staleStreak = 0;
          publish();
        },
        onFrame: (frame) => onFrame(link, frame),
        onProbed({ reason, outcome, ms }) {
          // The reset makes the loss that follows count as a first one, with its short wait. The
          // stored reason goes out with the next `connected` metric.
          if (outcome !== 'alive') {
            wakeReason = reason;
            backoff.reset();
          }
          options.onMetric?.({ type: 'probe', reason, outcome, ms });
        },
        onLost: (reason, close) => onLost(link, reason, close),
      },
    });
    // Needs no `enter`: the token phase has no timer to clear, and the status stays the same until
    // the handshake is done. It must precede `link.open`, because the `catch` below moves on to
    // waiting and a later assignment would overwrite that.
    phase = { name: 'link', link, startedAt: scheduler.now(), startedAtWall: wallNow() };

    try {
      link.open(options.url, {
        type: 'connect',
        id: nextFrameId(),
        data: {
          token: token || undefined,
          device_id: options.deviceId,
          client_version: options.clientVersion,
        },
      });
    } catch {
      retryAfter({ wasLive: false }); // no socket to be had here
    }
  }

  function onConnected(link: Link): void {
    // The period this link ended up with becomes the starting value for the next link.
    ({ heartbeatMs } = link);
    handshakeCount += 1;
    const elapsedMs = scheduler.now() - (downSince ?? scheduler.now());
    const wake = wakeReason && { wake: wakeReason };
    downSince = undefined;
    wakeReason = undefined;
    // The backoff counts failures, so the try that succeeds is one more: after a single loss this
    // reports 2.
    options.onMetric?.({ type: 'connected', attempt: backoff.attempt + 1, elapsedMs, ...wake });
    publish();
    // The metric callback and the listeners behind `publish` have run by now and may have closed
    // the client. The owner must not subscribe over a link that is gone.
    if (link === liveLink()) owner.onConnected();
  }

  function onFrame(link: Link, frame: ServerFrame): void {
    if (frame.type !== 'error' || !frame.data || frame.data.session_id) {
      owner.onFrame(frame);
      return;
    }
    options.onConnectionError?.(frame.data);
    if (frame.data.code !== 'STALE_EPOCH') return;
    // Dropping the link does not clear the streak; `onStable` does. Refusals one to four drop the
    // link and lead to another try, the fifth closes the client.
    staleStreak += 1;
    if (staleStreak >= STALE_EPOCH_LIMIT) close();
    else link.drop(4002, 'stale epoch', 'stale-epoch');
  }

  function onLost(link: Link, reason: DropReason, close?: SocketClose): void {
    const { connectedAt } = link;
    const wasLive = connectedAt !== undefined;
    lastDrop = reason;
    // Only the loss of a live link begins a new outage. A failed handshake belongs to the one
    // already being measured.
    if (wasLive) downSince = scheduler.now();
    retryAfter({ wasLive, close });
    if (wasLive) {
      const connectedMs = scheduler.now() - connectedAt;
      options.onMetric?.({ type: 'dropped', reason, connectedMs });
    }
  }

  function retryAfter(loss: Loss): void {
    const isOffline = network === 'offline';
    const nowMs = scheduler.now();
    // `isOffline` serves twice: the backoff picks the slow delay and counts the failure as one it
    // can take back, and the wait is marked as paused.
    wait(backoff.delayAfter(loss, { nowMs, isOffline, isForeground: activity.visible }), isOffline);
  }

  // May also replace a wait under way: `enter` still sees the old phase and clears its timer, so
  // two timers never lead to `connect`. `retryAt` is wall-clock time, while the timer runs on the
  // scheduler.
  function wait(delayMs: number, isPaused: boolean): void {
    const timer = scheduler.setTimeout(() => void connect(), delayMs);
    enter({ name: 'waiting', timer, retryAt: wallNow() + delayMs, isPaused });
  }

  // `connect` enters the token phase before its first await, which clears a waiting timer. A
  // second wake-up right after this finds no wait and starts nothing.
  function reconnectNow(): void {
    backoff.reset();
    void connect();
  }

  function checkAlive(reason?: WakeReason): void {
    if (phase.name === 'waiting') {
      if (phase.isPaused && !STRONG_REASONS.includes(reason)) return;
      wakeReason = reason ?? wakeReason;
      // Everybody's network comes back at once: spread out, and keep the step.
      const isNetworkBack = reason === 'online' || reason === 'network-changed';
      if (isNetworkBack) wait(Math.floor(random() * RECONNECT_POLICY.kickSpreadMs), false);
      else reconnectNow();
      return;
    }
    if (phase.name !== 'link') return;

    const { link, startedAt, startedAtWall } = phase;
    // A live link is not replaced here but asked for a sign of life. If none comes, the loss
    // arrives through `onLost` like any other.
    if (link.connectedAt !== undefined) {
      if (reason) link.probe(reason);
      else link.checkWithin(options.probeTimeoutMs ?? 5000);
      return;
    }
    // The scheduler's clock may have stood still while the computer slept.
    const ageMs = Math.max(scheduler.now() - startedAt, wallNow() - startedAtWall);
    if (!ABANDONING_REASONS.includes(reason) || ageMs < STUCK_HANDSHAKE_MS) return;
    link.close(4003, `wake ${reason}`);
    // The reset in `reconnectNow` puts the count back to 0, so without this reason the status
    // could fall back to `connecting`.
    lastDrop = 'handshake';
    wakeReason = reason;
    reconnectNow();
  }

  function retryNow(): void {
    if (phase.name === 'closed') open();
    else checkAlive('retry');
  }

  function setNetwork(state: NetworkState): void {
    if (state === network) return;
    const previous = network;
    network = state;

    if (state === 'offline') {
      // The offline wait takes the place of the pending one and costs no step, since
      // `offlineDelay` counts nothing.
      if (phase.name === 'waiting') wait(backoff.offlineDelay(), true);
      // The report may be wrong: keep the connection, but ask it.
      if (liveLink()) checkAlive('network-changed');
      publish();
      return;
    }
    // Comes before `checkAlive`, so that the wait set there is published with the reduced count. A
    // change from `unknown` to `online` wakes nothing.
    backoff.forgiveOffline();
    publish();
    if (previous === 'offline') checkAlive('online');
  }

  function setActivity(next: ClientActivity): void {
    const { visible, focused, appState } = activity;
    const isSame =
      next.visible === visible && next.focused === focused && next.appState === appState;
    if (isSame) return;
    // The copy keeps later changes to the caller's object out of the next comparison.
    activity = { ...next };
    options.reportActivity?.(activity);
  }

  function send(frame: ClientFrame): boolean {
    return liveLink()?.send(frame) ?? false;
  }

  function subscribe(subscriptions: WsSession[] | WsProject[]): boolean {
    // Checked before `nextFrameId`, so that no id is spent on a frame that can't go out.
    if (!liveLink()) return false;
    return send({ type: 'subscribe', id: nextFrameId(), data: { subscriptions } });
  }

  function liveLink(): Link | undefined {
    return phase.name === 'link' && phase.link.connectedAt !== undefined ? phase.link : undefined;
  }

  function nextFrameId(): string {
    lastFrameId += 1;
    return `c${lastFrameId}`;
  }

  function enter(next: Phase): void {
    if (phase.name === 'waiting') scheduler.clearTimeout(phase.timer);
    phase = next;
    publish();
  }

  function publish(): void {
    const retry = phase.name === 'waiting' ? phase : undefined;
    board.publish({
      status: currentStatus(),
      network,
      attempt: backoff.attempt,
      retryAt: retry?.retryAt ?? null,
      paused: retry?.isPaused ?? false,
      lastDrop,
    });
  }

  function currentStatus(): ConnectionStatus {
    if (phase.name === 'closed') return 'closed';
    if (liveLink()) return 'open';
    // Any trace of a failure means `reconnecting`. `lastDrop` is needed besides the count, because
    // a wake-up may reset the count in the middle of an outage; only `close` clears `lastDrop`.
    const isFirstTry = phase.name !== 'waiting' && backoff.attempt === 0 && lastDrop === null;
    return isFirstTry ? 'connecting' : 'reconnecting';
  }

  return {
    get info() {
      return board.info;
    },
    get activity() {
      return activity;
    },
    get liveId() {
      return liveLink() && handshakeCount;
    },
    onStatusChange: board.onStatusChange,
    onInfoChange: board.onInfoChange,
    open,
    close,
    send,
    subscribe,
    checkAlive,
    retryNow,
    setNetwork,
    setActivity,
  };
}
