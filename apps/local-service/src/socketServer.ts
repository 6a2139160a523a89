/*
 * Takes over WebSocket upgrades from an HTTP server run elsewhere and pairs each socket with a
 * client of its own. Incoming frames go to that socket’s client, while each notice of the state
 * goes to all clients, which decide for themselves what to pass on. A socket stays in `clients`
 * from its welcome until it closes.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import { languageOf } from './answers.ts';
import { ACCESS_COOKIE, cookieOf, type Authentication } from './authentication.ts';
import { createSocketClient, type Frame, type SocketClient } from './socketClient.ts';
import type { ServiceState } from './state.ts';

export interface SocketServerOptions {
  state: ServiceState;
  authentication: Authentication;
}

const HEARTBEAT_MS = 25_000;

/** The realtime socket: hands each client what it subscribed. */
export function createSocketServer({ state, authentication }: SocketServerOptions) {
  // Opens no port of its own; connections arrive through `upgrade`.
  const server = new WebSocketServer({ noServer: true });
  const clients = new Map<WebSocket, SocketClient>();
  const stopHearing = state.subscribe((notice) => {
    for (const client of clients.values()) client.hear(notice);
  });

  function welcome(socket: WebSocket, request: IncomingMessage): void {
    const headers = new Headers({
      cookie: request.headers.cookie ?? '',
      'accept-language': request.headers['accept-language'] ?? '',
    });
    // The cookie is read once, at the handshake, so one renewed later doesn’t reach this
    // connection.
    const client = createSocketClient({
      state,
      authentication,
      language: languageOf(headers),
      cookieToken: cookieOf(headers, ACCESS_COOKIE),
      heartbeatMs: HEARTBEAT_MS,
      send: (frame) => socket.send(JSON.stringify(frame)),
      close: (code) => socket.close(code),
    });
    clients.set(socket, client);
    socket.on('message', (data: Buffer) => client.receive(JSON.parse(data.toString()) as Frame));
    // Otherwise notices would still go to a socket that has closed.
    socket.on('close', () => clients.delete(socket));
  }

  return {
    upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): void {
      server.handleUpgrade(request, connection, head, welcome);
    },
    close(): void {
      stopHearing();
      // Cuts the connection at once instead of waiting for the client’s closing handshake.
      for (const socket of clients.keys()) socket.terminate();
      server.close();
    },
  };
}
