import type { TextPair } from './text.ts';

/** What a host gives the client core to reach the world: network, clock, randomness. */
export interface CoreRuntime {
  http: HttpTransport;
  socket: SocketFactory;
  scheduler: Scheduler;
  /** A random UUID. */
  randomId: () => string;
}

export interface HttpTransport {
  /** Fails with `HttpAbortError` when the signal aborts; other failures pass through. */
  send: (request: HttpRequest) => Promise<HttpResponse>;
}

/** What the core needs of an abort signal, so that callers may bring their own. */
export interface AbortSignalLike {
  readonly aborted: boolean;
  addEventListener: (type: 'abort', listener: () => void) => void;
  removeEventListener: (type: 'abort', listener: () => void) => void;
}

export interface HttpRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
  signal?: AbortSignalLike;
  credentials?: 'omit' | 'same-origin' | 'include';
  keepalive?: boolean;
}

export interface HttpResponse {
  status: number;
  headers: Record<string, string>;
  text: () => Promise<string>;
}

export type SocketFactory = (url: string, handlers: SocketHandlers) => Socket;

export interface SocketHandlers {
  onOpen: () => void;
  onMessage: (text: string) => void;
  onClose: (close: { code: number; reason: string; wasClean: boolean }) => void;
}

export interface Socket {
  /** Throws unless the socket is open, so that nothing counts as sent that was dropped. */
  send: (text: string) => void;
  close: (code: number, reason: string) => void;
}

declare const timer: unique symbol;
declare const frame: unique symbol;
declare const idle: unique symbol;
export type TimerHandle = { readonly [timer]: true };
export type FrameHandle = { readonly [frame]: true };
export type IdleHandle = { readonly [idle]: true };

export interface Scheduler {
  /** Milliseconds for measuring spans. Possibly monotonic: never a time of day. */
  now: () => number;
  setTimeout: (run: () => void, delayMs: number) => TimerHandle;
  clearTimeout: (handle: TimerHandle | undefined) => void;
  frame: (run: () => void) => FrameHandle;
  cancelFrame: (handle: FrameHandle | undefined) => void;
  idle: (run: () => void, timeoutMs: number) => IdleHandle;
  cancelIdle: (handle: IdleHandle | undefined) => void;
}

const HTTP_ABORT_MSG: TextPair = { zh: '请求已取消', en: 'Request canceled' };

/** The caller cancelled. Never shown and never logged. */
export class HttpAbortError extends Error {
  override name = 'HttpAbortError';
  readonly msg = HTTP_ABORT_MSG;

  constructor() {
    super(HTTP_ABORT_MSG.zh);
  }
}
