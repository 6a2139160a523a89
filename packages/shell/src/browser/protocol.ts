import type { Readable, Writable } from 'node:stream';
// oxlint-disable-next-line no-restricted-imports -- types alone: nothing of it runs
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts';

// oxlint-disable-next-line no-restricted-imports -- types alone: nothing of it runs
export type { Protocol } from 'devtools-protocol/types/protocol.d.ts';

type Commands = ProtocolMapping.Commands;
type ProtocolEvents = ProtocolMapping.Events;

/** One end of the browser's control: the browser itself, or one of its pages. */
export interface Session {
  readonly id: string | undefined;
  /** Rejects with `ProtocolError` when the browser refuses, with `GoneError` when nobody is there. */
  send: <Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ) => Promise<Commands[Method]['returnType']>;
  /**
   * Sends a command whose answer nobody needs. Should it fail, what it was for has gone, and nothing
   * is left to do.
   */
  tell: <Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ) => void;
  /** Returns the removal of the listener. */
  on: <Event extends keyof ProtocolEvents>(
    event: Event,
    listener: (payload: ProtocolEvents[Event][0]) => void,
  ) => () => void;
}

export interface Connection extends Session {
  /** The session that `Target.attachToTarget` has named. */
  session: (id: string) => Session;
}

/** The browser refused a command. */
export class ProtocolError extends Error {
  override name = 'ProtocolError';
}

/** The page or the browser went before it could answer. */
export class GoneError extends Error {
  override name = 'GoneError';
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface Waiting {
  method: string;
  sessionId: string | undefined;
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

/**
 * Speaks the DevTools protocol over the two ends of a pipe, so that no port lets another program
 * in. Each message is JSON, ended by a NUL byte.
 */
export function connect(output: Writable, input: Readable): Connection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(payload: never) => void>>();
  let lastId = 0;
  let isOpen = true;
  let unfinished: Buffer[] = [];

  input.on('data', (chunk: Buffer) => {
    let rest = chunk;
    for (let end = rest.indexOf(0); end !== -1; end = rest.indexOf(0)) {
      const text = Buffer.concat([...unfinished, rest.subarray(0, end)]).toString();
      unfinished = [];
      rest = rest.subarray(end + 1);
      receive(JSON.parse(text) as Message);
    }
    if (rest.length > 0) unfinished.push(rest);
  });
  input.on('close', () => {
    isOpen = false;
    rejectWaiting(() => true);
  });
  // Both only tell that the browser is gone, which its exit tells as well.
  input.on('error', () => {});
  output.on('error', () => {});

  function receive({ id, method, params, result, error, sessionId }: Message): void {
    if (id !== undefined) {
      const call = waiting.get(id);
      waiting.delete(id);
      if (error) call?.reject(new ProtocolError(`${call.method}: ${error.message}`));
      else call?.resolve(result as never);
      return;
    }
    if (method === 'Target.detachedFromTarget') {
      const ended = (params as { sessionId: string }).sessionId;
      rejectWaiting((call) => call.sessionId === ended);
      // The session itself hears of its end, too.
      emit(ended, method, params);
    }
    emit(sessionId, method!, params);
  }

  function emit(sessionId: string | undefined, method: string, params: unknown): void {
    // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
    for (const listener of [...(listeners.get(`${sessionId ?? ''} ${method}`) ?? [])]) {
      try {
        listener(params as never);
      } catch (error) {
        // Told as uncaught, while the messages behind this one are still read.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  /** Commands to a page that has gone are never answered. */
  function rejectWaiting(isLost: (call: Waiting) => boolean): void {
    for (const [id, call] of waiting) {
      if (!isLost(call)) continue;
      waiting.delete(id);
      call.reject(new GoneError(`${call.method}: the page or the browser is gone.`));
    }
  }

  function session(id: string | undefined): Session {
    const send: Session['send'] = (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (!isOpen) return reject(new GoneError(`${method}: the browser is gone.`));
        lastId += 1;
        waiting.set(lastId, { method, sessionId: id, resolve, reject });
        output.write(`${JSON.stringify({ id: lastId, method, params, sessionId: id })}\0`);
      });
    return {
      id,
      send,
      tell: (method, ...params) => void send(method, ...params).catch(() => {}),
      on(event, listener) {
        const key = `${id ?? ''} ${event}`;
        const ofEvent = listeners.get(key) ?? new Set();
        listeners.set(key, ofEvent);
        ofEvent.add(listener);
        return () => {
          ofEvent.delete(listener);
          if (ofEvent.size === 0) listeners.delete(key);
        };
      },
    };
  }

  return { ...session(undefined), session };
}
