/*
 * Maps each channel to one handler, which `call` looks up and runs with the sender and the spread
 * arguments.
 */
import type { CallHandler, CallSender, Shell } from './shell.ts';

export interface Calls {
  handle: Shell['handle'];
  call: (sender: CallSender, channel: string, args: readonly unknown[]) => Promise<unknown>;
}

/** The host's handlers, one a channel. */
export function createCalls(): Calls {
  const handlers = new Map<string, CallHandler>();

  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`The channel "${channel}" has a handler already.`);
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    async call(sender, channel, args) {
      const handler = handlers.get(channel);
      // As `call` is async, this error reaches the caller as a rejection, just like one thrown by
      // the handler.
      if (!handler) throw new Error(`The channel "${channel}" has no handler.`);
      return handler(sender, ...args);
    },
  };
}
