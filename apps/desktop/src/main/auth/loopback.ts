/*
 * Catches the browser's return from a sign-in on a short-lived HTTP listener. `startLoopback`
 * opens the port first, so that the redirect address is known before the browser is sent off;
 * `wait` then names the state to expect. A matching request, the timeout and `cancel` all go
 * through `end`, which closes the listener and empties the waiter, so only the first of them
 * settles the wait. The matching response stays open until the caller picks a destination with
 * `finish`.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { constantTimeEqual } from './pkce.ts';

export interface Loopback {
  redirectUri: string;
  /** The browser's callback with this state. Fails with `LoopbackFailure`. */
  wait: (state: string, timeoutMs?: number) => Promise<LoopbackCallback>;
  /** Ends a pending wait. A callback that has arrived still gets its answer. */
  cancel: () => void;
}

export interface LoopbackCallback {
  params: URLSearchParams;
  /** Sends the waiting browser on. It sees nothing before. */
  finish: (location: string) => void;
}

export class LoopbackFailure extends Error {
  override name = 'LoopbackFailure';
  readonly reason: 'unavailable' | 'timeout' | 'cancelled';

  constructor(reason: LoopbackFailure['reason'], options?: ErrorOptions) {
    super(`loopback ${reason}`, options);
    this.reason = reason;
  }
}

const CALLBACK_PATH = '/desktop/callback';
const DEFAULT_TIMEOUT_MS = 600_000;

interface Waiter {
  state: string;
  resolve: (callback: LoopbackCallback) => void;
  reject: (failure: LoopbackFailure) => void;
  timer: NodeJS.Timeout;
}

/** Listens on this computer alone for the one callback of a sign-in in the system browser. */
export async function startLoopback(): Promise<Loopback> {
  const server = createServer(answer);
  let waiter: Waiter | null = null;
  let isEnded = false;

  function answer(request: IncomingMessage, response: ServerResponse): void {
    // `request.url` is normally just a path with its query, so it needs a base to be parsed.
    const url = URL.parse(request.url ?? '', 'http://127.0.0.1');
    if (!url) return refuse(response, 400);
    if (request.method !== 'GET' || url.pathname !== CALLBACK_PATH) return refuse(response, 404);

    const state = url.searchParams.get('state') ?? '';
    // A refused request leaves the waiter in place, so a stray or wrong callback can't use up the
    // sign-in.
    if (!waiter || !constantTimeEqual(state, waiter.state)) return refuse(response, 400);

    const finish = (location: string): void => redirect(response, location);
    // The listener ends before the caller hears of the callback, so a repeat can't resolve it
    // twice.
    end()?.resolve({ params: url.searchParams, finish });
  }

  /** Stops listening and gives whoever still waited. */
  function end(): Waiter | null {
    isEnded = true;
    // This stops new connections only. The request being answered keeps its own, which is why
    // `finish` still works afterwards.
    server.close();
    const last = waiter;
    waiter = null;
    clearTimeout(last?.timer);
    return last;
  }

  await new Promise<void>((resolve, reject) => {
    // The listener stays on after the start. A later `error` event then rejects a settled promise,
    // which has no effect, instead of being thrown as unhandled.
    server.on('error', (cause) => reject(new LoopbackFailure('unavailable', { cause })));
    // Port 0 lets the system pick a free one, which `server.address()` tells once listening has
    // begun.
    server.listen(0, '127.0.0.1', resolve);
  });

  return {
    redirectUri: `http://127.0.0.1:${(server.address() as AddressInfo).port}${CALLBACK_PATH}`,
    wait: (state, timeoutMs = DEFAULT_TIMEOUT_MS) =>
      new Promise((resolve, reject) => {
        // After `end` nothing listens any more, so a wait begun now would only run into its
        // timeout.
        if (isEnded) return reject(new LoopbackFailure('cancelled'));
        const timer = setTimeout(() => end()?.reject(new LoopbackFailure('timeout')), timeoutMs);
        waiter = { state, resolve, reject, timer };
      }),
    cancel: () => end()?.reject(new LoopbackFailure('cancelled')),
  };
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'Content-Length': '0', Connection: 'close' }).end();
}

function redirect(response: ServerResponse, location: string): void {
  response
    .writeHead(302, {
      Location: location,
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
      'Content-Length': '0',
      Connection: 'close',
    })
    .end();
}
