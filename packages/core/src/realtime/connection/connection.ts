/*
 * Keeps a realtime socket connected by running one attempt at a time and scheduling the next one
 * after each failure. An attempt fetches a token, then hands it to a new link, whose callbacks
 * report the handshake, frames, probe results and loss. A loss leads to a backoff delay and a
 * timer that starts the next attempt. All of this turns on one shared phase variable, which also
 * yields the status published on the info board. Wake-ups, network reports and manual retries go
 * through the step rules, which choose between probing, waiting and reconnecting.
 */
import type {
  ClientFrame,
  ServerFrame,
  SocketError,
  WsProject,
  WsSession,
} from '@qd/contracts/realtime.ts';
import type { CoreRuntime, TimerHandle } from '../../runtime.ts';
import { withTimeout } from '../../timeout.ts';
import { createBackoff, type Loss } from './backoff.ts';
import {
  createInfoBoard,
  type ClientActivity,
  type DropReason,
  type InfoBoard,
  type NetworkState,
  type RealtimeMetric,
} from './connectionInfo.ts';
import { statusOf, stepOnWake, type Standing } from './connectionSteps.ts';
import { createLink, type Link, type SocketClose } from './link.ts';
import { RECONNECT_POLICY } from '../reconnect.ts';
import type { WakeReason } from './wakeProbe.ts';

/** So many refusals in a row mean that this client will never be let in. */
const STALE_EPOCH_LIMIT = 5;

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
  /** The computer's own clock, which goes on while it sleeps. */
  computerNow: () => number;
  /** Heartbeat period until the service names one. */
  defaultHeartbeatMs?: number;
  /** How long a connection must stay up before earlier failures are forgotten. */
  stableAfterMs?: number;
  /**
   * Applied twice per attempt, to the token and then to the link: with the default of 10,000 ms an
   * attempt can take about 20 seconds before it fails.
   */
  handshakeTimeoutMs?: number;
  /**
   * Used only for checks made without a wake reason; 5000 ms when left out.
   */
  probeTimeoutMs?: number;
  firstLossDelayMs?: number;
  backoffBaseMs?: number;
  backoffMaxMs?: number;
  backgroundBackoffMaxMs?: number;
}

export interface ConnectionOwner {
  /** After every completed handshake. */
  onConnected: () => void;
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
 * Each phase carries just what it owns, so a retry timer exists only while waiting and a link only
 * in its own phase.
 */
type Phase =
  | { name: 'closed' }
  | { name: 'token' }
  | { name: 'link'; link: Link; startedAt: number; startedAtWall: number }
  | { name: 'waiting'; timer: TimerHandle; retryAt: number; isPaused: boolean };

/** Why there is no connection, until there is one. */
interface Outage {
  /** When it was lost, or first asked for. */
  since?: number;
  /** What woke the client to the attempt under way. */
  wake?: WakeReason;
}

/**
 * Keeps one link to the service up, for as long as the client is open.
 *
 *   closed → token → link → waiting
 *              ↑                │
 *              └────────────────┘
 */
export function createConnection(options: ConnectionOptions, owner: ConnectionOwner): Connection {
  const { scheduler } = options.runtime;
  const { handshakeTimeoutMs = 10_000, random = Math.random, computerNow } = options;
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

  // Overwritten by each handshake, so the next link starts from the period last in use instead of
  // the default.
  let heartbeatMs = options.defaultHeartbeatMs ?? 25_000;
  /** Survives closing and opening: only a stable connection proves that the client is welcome. */
  let staleStreak = 0;
  let outage: Outage = {};
  let handshakeCount = 0;
  // Shared by all links of this connection, so frame ids go on rising across reconnects.
  let lastFrameId = 0;

  function open(): void {
    if (phase.name === 'closed') void connect();
  }

  function close(): void {
    // The link ends without calling `onLost`, so closing here schedules no retry.
    if (phase.name === 'link') phase.link.close(1000, 'client closed');
    // Cleared before `enter`, which publishes the new state at once.
    lastDrop = null;
    outage = {};
    backoff.endRestartWindow();
    enter({ name: 'closed' });
  }

  async function connect(): Promise<void> {
    // A fresh object for each attempt. After the await it is compared by identity, so a token that
    // arrives after a close, or after a close and reopen, is ignored even if the phase is named
    // `token` again.
    const attempt: Phase = { name: 'token' };
    // Kept through failed retries, so the reported time covers the whole outage and not just the
    // last attempt.
    outage.since ??= scheduler.now();
    enter(attempt);

    let token: string | null | undefined;
    try {
      const timeoutError = () => new Error('token timeout');
      // `options.token()` is called inside the try, so a synchronous throw, a rejection and a
      // timeout all end in the same retry.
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
        // The link calls this before it drops itself, so the wake reason and the backoff reset are
        // in place when `onLost` works out the delay.
        onProbed({ reason, outcome, ms }) {
          if (outcome !== 'alive') {
            outage.wake = reason;
            backoff.reset();
          }
          options.onMetric?.({ type: 'probe', reason, outcome, ms });
        },
        onLost: (reason, close) => onLost(link, reason, close),
      },
    });
    // Set before `link.open`, so that callbacks find this link as the current one. Nothing is
    // published, since `token` and an unfinished handshake give the same status.
    phase = { name: 'link', link, startedAt: scheduler.now(), startedAtWall: computerNow() };

    // When the socket factory throws, the link has not yet set its handshake timer, so there is
    // nothing to stop before the retry.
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
    ({ heartbeatMs } = link);
    // Raised before `publish`, so listeners that read `liveId` already see the new number.
    handshakeCount += 1;
    const { since = scheduler.now(), wake } = outage;
    outage = {};
    const elapsedMs = scheduler.now() - since;
    // Failures so far plus this success: after two failed tries the metric says attempt 3.
    const attempt = backoff.attempt + 1;
    options.onMetric?.({ type: 'connected', attempt, elapsedMs, ...(wake && { wake }) });
    publish();
    // A listener or the metric callback may have closed the client meanwhile; the owner must then
    // not hear of a connection that is gone.
    if (link === liveLink()) owner.onConnected();
  }

  // Errors that name a session go to the owner like other frames. The rest are reported as
  // connection errors, and only `STALE_EPOCH` also costs the link.
  function onFrame(link: Link, frame: ServerFrame): void {
    if (frame.type !== 'error' || !frame.data || frame.data.session_id) {
      owner.onFrame(frame);
      return;
    }
    options.onConnectionError?.(frame.data);
    if (frame.data.code !== 'STALE_EPOCH') return;
    staleStreak += 1;
    // Refusals one to four drop the link and retry; the fifth closes for good. The streak stays at
    // 5, so after a new `open` one more refusal before the link is stable closes again.
    if (staleStreak >= STALE_EPOCH_LIMIT) close();
    else link.drop(4002, 'stale epoch', 'stale-epoch');
  }

  function onLost(link: Link, reason: DropReason, close?: SocketClose): void {
    const { connectedAt } = link;
    const wasLive = connectedAt !== undefined;
    lastDrop = reason;
    // A live connection starts a new outage now. A failed handshake keeps the earlier start.
    if (wasLive) outage.since = scheduler.now();
    retryAfter({ wasLive, close });
    if (wasLive) {
      const connectedMs = scheduler.now() - connectedAt;
      options.onMetric?.({ type: 'dropped', reason, connectedMs });
    }
  }

  function retryAfter(loss: Loss): void {
    const isOffline = network === 'offline';
    const nowMs = scheduler.now();
    wait(backoff.delayAfter(loss, { nowMs, isOffline, isForeground: activity.visible }), isOffline);
  }

  function wait(delayMs: number, isPaused: boolean): void {
    const timer = scheduler.setTimeout(() => void connect(), delayMs);
    // `enter` clears the timer of an earlier wait, so no two retries are pending. The timer runs
    // on the scheduler, but `retryAt` is wall-clock time: 250 ms after 1,000,000 gives 1,000,250.
    enter({ name: 'waiting', timer, retryAt: computerNow() + delayMs, isPaused });
  }

  function reconnectNow(): void {
    backoff.reset();
    void connect();
  }

  function checkAlive(reason?: WakeReason): void {
    const step = stepOnWake(standing(), reason);
    if (step === 'none') return;
    if (step === 'probe') {
      // With a reason the wake probe judges the link; without one the heartbeat pings and drops it
      // if nothing arrives in time.
      if (reason) liveLink()?.probe(reason);
      else liveLink()?.checkWithin(options.probeTimeoutMs ?? 5000);
      return;
    }
    outage.wake = reason ?? outage.wake;
    // A random delay keeps many clients from reconnecting together. The backoff is not reset here,
    // unlike for an immediate attempt.
    if (step === 'soon') return wait(Math.floor(random() * RECONNECT_POLICY.kickSpreadMs), false);
    if (step === 'abandon' && phase.name === 'link') {
      phase.link.close(4003, `wake ${reason}`);
      // `close` does not report to `onLost`, so the drop reason is recorded by hand.
      lastDrop = 'handshake';
    }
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
      // Replaces the pending retry with a slow one marked as paused.
      if (phase.name === 'waiting') wait(backoff.offlineDelay(), true);
      // The report may be wrong: keep the connection, but ask it.
      if (liveLink()) checkAlive('network-changed');
      publish();
      return;
    }
    backoff.forgiveOffline();
    publish();
    // Only leaving `offline` triggers a check; going from `unknown` to `online` just publishes.
    if (previous === 'offline') checkAlive('online');
  }

  function setActivity(next: ClientActivity): void {
    const { visible, focused, appState } = activity;
    const isSame =
      next.visible === visible && next.focused === focused && next.appState === appState;
    if (isSame) return;
    // Copied, so later changes to the caller's object go unnoticed. A retry already scheduled
    // keeps its delay; the new visibility counts from the next loss.
    activity = { ...next };
    options.reportActivity?.(activity);
  }

  function send(frame: ClientFrame): boolean {
    return liveLink()?.send(frame) ?? false;
  }

  function subscribe(subscriptions: WsSession[] | WsProject[]): boolean {
    // Checked first, so no frame id is used up without a connection.
    if (!liveLink()) return false;
    return send({ type: 'subscribe', id: nextFrameId(), data: { subscriptions } });
  }

  function standing(): Standing {
    if (phase.name !== 'link') return phase;
    if (liveLink()) return { name: 'live' };
    const { startedAt, startedAtWall } = phase;
    // The scheduler's clock may have stood still while the computer slept.
    const ageMs = Math.max(scheduler.now() - startedAt, computerNow() - startedAtWall);
    // If the scheduler advanced 500 ms but the wall clock 10,000 ms, the age is 10,000, past the
    // 2000 ms limit, and a `resume` abandons the handshake.
    return { name: 'handshake', ageMs };
  }

  function liveLink(): Link | undefined {
    // A link keeps its `connectedAt` after it ends, so whoever ends one must also move the phase
    // on.
    return phase.name === 'link' && phase.link.connectedAt !== undefined ? phase.link : undefined;
  }

  function nextFrameId(): string {
    lastFrameId += 1;
    return `c${lastFrameId}`;
  }

  // Phase changes go through here to stop a pending retry; otherwise its timer would start a
  // second attempt.
  function enter(next: Phase): void {
    if (phase.name === 'waiting') scheduler.clearTimeout(phase.timer);
    phase = next;
    publish();
  }

  function publish(): void {
    const retry = phase.name === 'waiting' ? phase : undefined;
    board.publish({
      status: statusOf(standing(), backoff.attempt === 0 && lastDrop === null),
      network,
      attempt: backoff.attempt,
      retryAt: retry?.retryAt ?? null,
      paused: retry?.isPaused ?? false,
      lastDrop,
    });
  }

  return {
    get info() {
      return board.info;
    },
    get activity() {
      return activity;
    },
    get liveId() {
      // The count is at least 1 once a link is live, so a live connection never yields 0.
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
