import type { ShellBridge } from '../../bridge.ts';
import type { Base64, createWire } from '../../wire.ts';

/** What the bridge sends to the host, encoded. */
export type BridgeMessage =
  | { type: 'hello' }
  | { type: 'call'; id: number; channel: string; args: unknown[] }
  | { type: 'path'; id: number }
  | { type: 'error'; message: string; stack: string };

/** What the host sends. */
export type HostMessage =
  | { type: 'result'; id: number; value: unknown }
  | { type: 'failure'; id: number; message: string }
  | { type: 'event'; channel: string; payload: unknown };

/** What the host takes hold of in the page. */
export interface BridgeLink {
  receive: (text: string) => void;
  takeFile: (id: number) => Blob | undefined;
}

export interface BridgeOptions {
  /** Global name of the function that reaches the host. */
  binding: string;
  /** Global name under which the host finds the link, once. */
  link: string;
  /** The only origin that gets a bridge. */
  origin: string;
  /** Where the sockets to these origins go instead: the relay that gives them their headers. */
  sockets: { origins: readonly string[]; relay: string };
}

/**
 * Runs before a page's own scripts, in each frame that shares the page's process. Takes the way to
 * the host off the global scope and hands the bridge to the host's script, unless another site or an
 * inner frame asks. Pages get this function's source: it must stand alone.
 */
export function installBridge(
  options: BridgeOptions,
  makeWire: typeof createWire,
  makeBase64: () => Base64,
  runBridgeScript: (bridge: ShellBridge) => void,
): void {
  const scope = globalThis as unknown as Record<string, unknown>;
  const sendText = scope[options.binding] as ((text: string) => void) | undefined;
  delete scope[options.binding];
  if (!sendText || top !== window || location.origin !== options.origin) return;

  const wire = makeWire(makeBase64());
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  const files = new Map<number, Blob>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let lastId = 0;

  const send = (message: BridgeMessage): void => sendText(wire.encode(message));

  function request(makeMessage: (id: number) => BridgeMessage): Promise<unknown> {
    lastId += 1;
    const id = lastId;
    const answer = Promise.withResolvers<unknown>();
    // Before waiting for an answer: data that can't cross throws here.
    send(makeMessage(id));
    waiting.set(id, answer);
    return answer.promise;
  }

  function receive(text: string): void {
    const message = wire.decode(text) as HostMessage;
    if (message.type === 'event') {
      // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
      for (const listener of [...(listeners.get(message.channel) ?? [])]) {
        try {
          listener(message.payload);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    const answer = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.type === 'result') answer?.resolve(message.value);
    else answer?.reject(new Error(message.message));
  }

  function takeFile(id: number): Blob | undefined {
    const file = files.get(id);
    files.delete(id);
    return file;
  }

  const bridge: ShellBridge = {
    invoke: async (channel, ...args) => request((id) => ({ type: 'call', id, channel, args })),
    on(channel, listener) {
      const ofChannel = listeners.get(channel) ?? new Set();
      listeners.set(channel, ofChannel);
      const own: typeof listener = (payload) => listener(payload);
      ofChannel.add(own);
      return () => ofChannel.delete(own);
    },
    pathForFile: async (file) =>
      request((id) => {
        files.set(id, file);
        return { type: 'path', id };
      }) as Promise<string>,
    expose: (name, value) => {
      Object.defineProperty(window, name, { value: Object.freeze(value), enumerable: true });
    },
  };

  if (options.sockets.origins.length > 0) {
    const { origins, relay } = options.sockets;
    const BrowserSocket = WebSocket;
    window.WebSocket = class extends BrowserSocket {
      readonly #url: string;

      constructor(url: string | URL, protocols?: string | string[]) {
        const target = new URL(url, location.href);
        const isRelayed = origins.includes(target.origin.replace(/^http/, 'ws'));
        super(isRelayed ? `${relay}?to=${encodeURIComponent(target.href)}` : url, protocols ?? []);
        this.#url = isRelayed ? target.href : super.url;
      }

      override get url(): string {
        return this.#url;
      }
    };
  }

  const link: BridgeLink = { receive, takeFile };
  Object.defineProperty(window, options.link, { value: link, configurable: true });
  send({ type: 'hello' });
  try {
    runBridgeScript(bridge);
  } catch (error) {
    const { message, stack = '' } = error instanceof Error ? error : new Error(String(error));
    send({ type: 'error', message, stack });
    throw error;
  }
}
