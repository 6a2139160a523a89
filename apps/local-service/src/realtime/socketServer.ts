import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ClientFrame, ServerFrame } from '@qd/contracts/realtime.ts';
import { WebSocketServer, type WebSocket } from 'ws';
import { DEVICE_REVOKED } from '../devices.ts';
import { languageOf } from '../http/answers.ts';
import { headersOf } from '../http/endpoint.ts';
import { isOwnSocket, refuseUpgrade } from '../http/origins.ts';
import { ServiceError } from '../operation.ts';
import { ACCESS_COOKIE, cookieOf, type Authentication } from '../signIn/authentication.ts';
import type { ServiceState } from '../state.ts';
import { createSocketClient, type SocketClient } from './socketClient.ts';

export interface SocketServerOptions {
  state: ServiceState;
  authentication: Authentication;
  log: (line: string) => void;
}

export interface Connection {
  socket: WebSocket;
  client: SocketClient;
  /** A path that no longer carries anything, though both ends believe in it. */
  isSilent: boolean;
  /** Whether anything arrived since the last heartbeat. */
  isHeard: boolean;
}

const HEARTBEAT_MS = 25_000;
const SERVICE_RESTART = 1012;
const POLICY_VIOLATION = 1008;
const CLOSE_TIMEOUT_MS = 500;

/** The realtime socket: accepts connections and carries the frames of their clients. */
export function createSocketServer({ state, authentication, log }: SocketServerOptions) {
  const server = new WebSocketServer({ noServer: true });
  const connections = new Set<Connection>();
  const heartbeat = setInterval(checkConnections, HEARTBEAT_MS).unref();
  const stopHearing = state.subscribe((notice) => {
    for (const { client } of connections) client.hear(notice);
  });

  function upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    if (!isOwnSocket(request)) return refuseUpgrade(stream);
    server.handleUpgrade(request, stream, head, (socket) => welcome(socket, headersOf(request)));
  }

  function welcome(socket: WebSocket, headers: Headers): void {
    const client = createSocketClient({
      state,
      authentication,
      language: languageOf(headers),
      cookieToken: cookieOf(headers, ACCESS_COOKIE),
      heartbeatMs: HEARTBEAT_MS,
      send: (frame) => send(connection, frame),
      close: (code) => afterSaving(() => socket.close(code)),
    });
    const connection: Connection = { socket, client, isSilent: false, isHeard: true };
    connections.add(connection);
    socket.on('message', (data: Buffer) => void receive(connection, data.toString()));
    socket.on('close', () => connections.delete(connection));
    socket.on('error', (error) => log(`socket: ${error.message}`));
  }

  async function receive(connection: Connection, text: string): Promise<void> {
    connection.isHeard = true;
    if (connection.isSilent) return;
    try {
      const frame = JSON.parse(text) as ClientFrame;
      const { connectedDelayMs } = state.settings;
      if (frame.type === 'connect' && connectedDelayMs > 0) {
        await sleep(connectedDelayMs, undefined, { ref: false });
      }
      connection.client.receive(frame);
    } catch (error) {
      if (!(error instanceof ServiceError)) log(`socket frame ${text}: ${String(error)}`);
      connection.client.sendError(
        error instanceof ServiceError ? error : new ServiceError('INVALID_ARGUMENT'),
      );
    }
  }

  function send({ socket, isSilent }: Connection, frame: ServerFrame): void {
    if (isSilent) return;
    const text = JSON.stringify(frame);
    afterSaving(() => socket.send(text));
  }

  function checkConnections(): void {
    for (const connection of connections) {
      if (!connection.isHeard) connection.socket.terminate();
      connection.isHeard = false;
      send(connection, { type: 'ping', id: `s${state.now()}` });
    }
  }

  /** The user has removed the device: its app signs out. */
  function refuseDevice(clientDeviceId: string): void {
    for (const { client, socket } of connections) {
      if (client.caller()?.signIn.device_id !== clientDeviceId) continue;
      client.sendError(new ServiceError('UNAUTHENTICATED', undefined, { reason: DEVICE_REVOKED }));
      afterSaving(() => socket.close(POLICY_VIOLATION));
    }
  }

  return {
    connections: connections as ReadonlySet<Connection>,
    upgrade,
    send,
    refuseDevice,
    /** Asks the clients to come back a little later, as a restart does. */
    async close(): Promise<void> {
      clearInterval(heartbeat);
      stopHearing();
      const closed = [...connections].map(({ socket }) => {
        socket.close(SERVICE_RESTART, JSON.stringify({ retry_after_ms: 1000 }));
        return new Promise((resolve) => socket.once('close', resolve));
      });
      await Promise.race([Promise.all(closed), sleep(CLOSE_TIMEOUT_MS, undefined, { ref: false })]);
      for (const { socket } of connections) socket.terminate();
    },
  };
}

/**
 * Runs in the order of the calls, and once the state that they tell of is on the disk. A client that
 * had heard of an event which a crash undoes would never ask for the one that takes its number.
 */
function afterSaving(run: () => void): void {
  setImmediate(run);
}

export type SocketServer = ReturnType<typeof createSocketServer>;
