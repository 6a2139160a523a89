import {
  MACHINE_SOCKET_PATH,
  type MachineFrame,
  type MachineHello,
  type MachineServiceFrame,
} from '@qd/contracts/machineSocket.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { createBackoff } from '@qd/core/realtime/connection/backoff.ts';
import { createHeartbeat } from '@qd/core/realtime/connection/heartbeat.ts';
import { isRestartClose } from '@qd/core/realtime/reconnect.ts';
import { scheduler } from './scheduler.ts';
import { systemNetwork, type SignIn } from './signIn.ts';

/** The one socket between this computer and the service. It comes back by itself until closed. */
export interface ServiceSocket {
  /** False: there is no connection, and the frame is lost. */
  send: (frame: MachineFrame) => boolean;
  /** Connects at once instead of later. A connection that stands has to prove that it does. */
  wake: () => void;
  close: () => void;
}

export interface ServiceSocketOptions {
  baseUrl: string;
  signIn: SignIn;
  hello: () => MachineHello;
  /** Between `welcome` and the loss. */
  onFrame: (frame: MachineServiceFrame) => void;
  onLost: (reason: 'network' | 'server_restart') => void;
  /**
   * Registers this computer anew after a failure. Over HTTP the service tells why it refuses a
   * connection: the token has ended, or it no longer knows the device.
   */
  renew: () => Promise<void>;
}

const FIRST_ANSWER_MS = 20_000;
const PROOF_MS = 3_000;
const DEFAULT_HEARTBEAT_MS = 25_000;
/** Ends a connection in favour of another, such as that of a second app with the same data. */
const POLICY_VIOLATION = 1008;
const REPLACED_DELAY_MS = 30_000;

interface Close {
  code: number;
  reason: string;
}

export function openServiceSocket(options: ServiceSocketOptions): ServiceSocket {
  const { signIn, onFrame, onLost } = options;
  const url = options.baseUrl.replace(/^http/, 'ws') + MACHINE_SOCKET_PATH;
  const backoff = createBackoff({
    random: Math.random,
    baseMs: 1_000,
    maxMs: 30_000,
    backgroundMaxMs: 30_000,
    firstLossDelayMs: 1_000,
  });
  let socket: WebSocket | undefined;
  let isLive = false;
  let isClosed = false;
  let retry: NodeJS.Timeout | undefined;
  /** Rises with each attempt, so that what an older one still waits for comes to nothing. */
  let attempt = 0;
  const heartbeat = createHeartbeat({
    scheduler,
    periodMs: DEFAULT_HEARTBEAT_MS,
    send: () => void send({ type: 'ping' }),
    onSilence: () => lose(),
  });

  async function connect(): Promise<void> {
    clearTimeout(retry);
    attempt += 1;
    const own = attempt;
    await systemNetwork();
    if (signIn.token.expires_at <= Date.now()) await signIn.refresh(signIn.token);
    // Should it fail, the connection itself tells whether the service still knows this device.
    else if (backoff.attempt > 0) await options.renew().catch(() => {});
    if (own !== attempt || isClosed) return;

    const headers = { authorization: `Bearer ${signIn.token.access_token}` };
    const opened = new WebSocket(url, { headers });
    socket = opened;
    heartbeat.checkWithin(FIRST_ANSWER_MS);
    opened.addEventListener('open', () => {
      opened.send(JSON.stringify({ type: 'hello', data: options.hello() } satisfies MachineFrame));
    });
    opened.addEventListener('message', ({ data }) => {
      if (socket === opened) receive(parseJson(String(data)));
    });
    opened.addEventListener('close', (close) => {
      if (socket === opened) lose(close);
    });
  }

  function receive(frame: unknown): void {
    if (!isRecord(frame) || !(isRecord(frame.data) || frame.type === 'pong')) return;
    const known = frame as unknown as MachineServiceFrame;
    if (known.type === 'welcome') {
      isLive = true;
      backoff.reset();
      heartbeat.start(known.data.heartbeat_interval_ms);
    }
    if (!isLive) return;
    heartbeat.noteTraffic();
    onFrame(known);
  }

  function lose(close?: Close): void {
    const wasLive = isLive;
    drop();
    const nowMs = performance.now();
    const surroundings = { nowMs, isOffline: false, isForeground: true };
    const delayMs = backoff.delayAfter({ wasLive, close }, surroundings);
    const isReplaced = wasLive && close?.code === POLICY_VIOLATION;
    retry = setTimeout(() => void connect(), isReplaced ? REPLACED_DELAY_MS : delayMs);
    onLost(isRestartClose(close?.code) ? 'server_restart' : 'network');
  }

  function drop(): void {
    const dropped = socket;
    socket = undefined;
    isLive = false;
    clearTimeout(retry);
    heartbeat.stop();
    dropped?.close();
  }

  function send(frame: MachineFrame): boolean {
    if (!isLive || socket?.readyState !== WebSocket.OPEN) return false;
    socket.send(JSON.stringify(frame));
    return true;
  }

  void connect();
  return {
    send,
    wake() {
      if (isLive && socket?.readyState === WebSocket.OPEN) return heartbeat.checkWithin(PROOF_MS);
      drop();
      void connect();
    },
    close() {
      isClosed = true;
      drop();
    },
  };
}
