import type { CoreRuntime } from '@qd/core/runtime.ts';
import { createHttpTransport, type Fetch } from './http.ts';
import { randomId } from './randomId.ts';
import { createBrowserScheduler } from './scheduler.ts';
import { createSocketFactory } from './socket.ts';

export interface BrowserRuntimeOptions {
  fetch?: Fetch;
  WebSocket?: typeof WebSocket;
}

/** What the client core needs of the page. Works in Node too. */
export function createBrowserRuntime(options: BrowserRuntimeOptions = {}): CoreRuntime {
  return {
    http: createHttpTransport(options.fetch),
    socket: createSocketFactory(options.WebSocket),
    scheduler: createBrowserScheduler(),
    randomId,
  };
}
