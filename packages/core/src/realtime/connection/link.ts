import type { ClientFrame, ServerFrame, WsConnect } from '@qd/contracts/realtime.ts';
import { parseJson } from '../../json.ts';
import type {
  Scheduler,
  Socket,
  SocketFactory,
  SocketHandlers,
  TimerHandle,
} from '../../runtime.ts';
import type { DropReason } from './connectionInfo.ts';
import { createHeartbeat } from './heartbeat.ts';
import { createWakeProbe, type WakeProbeOptions, type WakeReason } from './wakeProbe.ts';

export interface LinkOptions {
  socket: SocketFactory;
  scheduler: Scheduler;
  checkHost?: () => Promise<boolean>;
  handshakeTimeoutMs: number;
  /** Until the service names a period of its own. */
  heartbeatMs: number;
  /** How long the link must stay up to count as stable. */
  stableAfterMs: number;
  owner: LinkOwner;
}

/** Told what happens to the link; no longer once the link has ended. */
export interface LinkOwner {
  onConnected: () => void;
  onStable: () => void;
  /** Every frame but the handshake and the pings. */
  onFrame: (frame: ServerFrame) => void;
  /** Followed by `onLost` unless the outcome is `alive`. */
  onProbed: WakeProbeOptions['onEnd'];
  /** The link has ended. `close` is there when the other side closed it. */
  onLost: (reason: DropReason, close?: SocketClose) => void;
}

export type SocketClose = Pick<Parameters<SocketHandlers['onClose']>[0], 'code' | 'reason'>;

export interface Link {
  /** Scheduler time when the handshake was complete. */
  readonly connectedAt: number | undefined;
  readonly heartbeatMs: number;
  /** Opens the socket. Throws when there can be none. */
  open: (url: string, hello: ClientFrame & { data: WsConnect }) => void;
  /** False when the frame was not sent; the loss of the link follows. */
  send: (frame: ClientFrame) => boolean;
  /** Pings and drops the link when nothing at all arrives within the time. */
  checkWithin: (delayMs: number) => void;
  probe: (reason: WakeReason) => void;
  /** Ends the link without telling its owner. */
  close: (code: number, reason: string) => void;
  /** Ends the link and tells its owner. */
  drop: (code: number, text: string, reason: DropReason) => void;
}

/**
 * One socket from its opening to its end: handshake, heartbeat and probes.
 *
 *   opening → handshake → connected
 *      └──────────┴───────────┴──→ ended
 */
export function createLink(options: LinkOptions): Link {
  const { scheduler, owner } = options;
  let state: 'opening' | 'handshake' | 'connected' | 'ended' = 'opening';
  let socket: Socket | undefined;
  let connectedAt: number | undefined;
  /** Until the handshake is complete, and then until the link counts as stable. */
  let timer: TimerHandle | undefined;

  const heartbeat = createHeartbeat({
    scheduler,
    periodMs: options.heartbeatMs,
    send: () => send({ type: 'ping', data: { t: scheduler.now() } }),
    onSilence: () => drop(4000, 'heartbeat timeout', 'heartbeat'),
    isExcused: () => wakeProbe.isRunning(),
  });
  const wakeProbe = createWakeProbe({
    scheduler,
    checkHost: options.checkHost,
    sendPing: heartbeat.ping,
    onEnd(result) {
      owner.onProbed(result);
      if (result.outcome === 'silent-socket') drop(4000, 'silent socket', 'silent-socket');
      if (result.outcome === 'reconnect') drop(4000, 'probe timeout', 'probe');
    },
  });

  function open(url: string, hello: ClientFrame): void {
    socket = options.socket(url, {
      onOpen() {
        if (state !== 'opening') return;
        state = 'handshake';
        send(hello);
      },
      onMessage(text) {
        if (state !== 'ended') receive(text);
      },
      onClose(close) {
        if (state === 'ended') return;
        end();
        owner.onLost('closed', close);
      },
    });
    timer = scheduler.setTimeout(
      () => drop(4001, 'handshake timeout', 'handshake'),
      options.handshakeTimeoutMs,
    );
  }

  function receive(text: string): void {
    // Even a message that cannot be read proves the socket alive.
    heartbeat.noteTraffic();
    wakeProbe.noteTraffic();

    const frame = parseJson(text) as ServerFrame | null | undefined;
    switch (frame?.type) {
      case 'connected':
        completeHandshake(frame.data?.heartbeat_interval_ms);
        return;
      case 'ping':
        send({ type: 'pong', id: frame.id, data: { t: scheduler.now() } });
        return;
      case 'event':
      case 'error':
        owner.onFrame(frame);
        return;
      default: // a pong, whose arrival is all it says, or a frame of a newer service
    }
  }

  function completeHandshake(periodMs: number | undefined): void {
    state = 'connected';
    connectedAt = scheduler.now();
    heartbeat.start(periodMs);
    scheduler.clearTimeout(timer);
    const stableAfterMs = Math.max(heartbeat.periodMs, options.stableAfterMs);
    timer = scheduler.setTimeout(owner.onStable, stableAfterMs);
    owner.onConnected();
  }

  function send(frame: ClientFrame): boolean {
    if (!socket || state === 'opening' || state === 'ended') return false;
    try {
      socket.send(JSON.stringify(frame));
      return true;
    } catch {
      return false; // closing or closed: the close event follows
    }
  }

  function end(): void {
    state = 'ended';
    wakeProbe.cancel();
    heartbeat.stop();
    scheduler.clearTimeout(timer);
  }

  function close(code: number, reason: string): void {
    end();
    try {
      socket?.close(code, reason);
    } catch {
      // The socket is gone already.
    }
  }

  function drop(code: number, text: string, reason: DropReason): void {
    if (state === 'ended') return;
    close(code, text);
    owner.onLost(reason);
  }

  return {
    get connectedAt() {
      return connectedAt;
    },
    get heartbeatMs() {
      return heartbeat.periodMs;
    },
    open,
    send,
    checkWithin: heartbeat.checkWithin,
    probe: wakeProbe.start,
    close,
    drop,
  };
}
