import { createWire, nodeWire } from '../../wire.ts';
import { createPageBase64 } from '../page/base64.ts';
import type { BridgeMessage, BridgeOptions, HostMessage } from '../page/installBridge.ts';
import { installBridge } from '../page/installBridge.ts';
import type { Session } from '../protocol.ts';

export interface BridgeHostOptions {
  session: Session;
  mainFrameId: string;
  /** Of the pages that get the bridge, as the browser sees it. */
  origin: string;
  /** The host's bridge script. */
  script: string;
  sockets: BridgeOptions['sockets'];
  /** Gets what has to be done before the next load. */
  install: (command: Promise<unknown>) => void;
  onCall: (channel: string, args: unknown[]) => Promise<unknown>;
  /** Before the page gets it. */
  onPath: (path: string) => void;
  onError: (error: Error) => void;
}

export interface BridgeHost {
  send: (channel: string, payload: unknown) => void;
  remove: () => void;
}

const BINDING = 'shellSend';
const LINK = 'shellLink';

/**
 * The host's end of a page's bridge. Enable the session's `Page` and `Runtime` first. Every document
 * of the page gets a new link; what is sent before the link is there waits for it.
 */
export function createBridgeHost(options: BridgeHostOptions): BridgeHost {
  const { session, mainFrameId, origin, script, sockets } = options;
  const contexts = new Map<number, { frameId: string; origin: string }>();
  /** The calling context, and the hold on what receives there. */
  let link: { contextId: number; objectId: Promise<string> } | null = null;
  let scriptId: Promise<string> | null = null;

  const install: BridgeOptions = { binding: BINDING, link: LINK, origin, sockets };
  const source = `(${installBridge.toString()})(
    ${JSON.stringify(install)},
    ${createWire.toString()},
    ${createPageBase64.toString()},
    (shellBridge) => {\n${script}\n},
  )`;

  const removals = [
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      if (isDefault) contexts.set(context.id, { frameId, origin: context.origin });
    }),
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      forget(executionContextId);
    }),
    session.on('Runtime.executionContextsCleared', () => {
      for (const id of contexts.keys()) forget(id);
    }),
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const context = contexts.get(executionContextId);
      // Scripts of an inner frame, or of a site that the page went to, may have found the binding.
      const isTrusted = context?.frameId === mainFrameId && context.origin === origin;
      if (name !== BINDING || !isTrusted) return;
      receive(executionContextId, nodeWire.decode(payload) as BridgeMessage);
    }),
  ];
  options.install(session.send('Runtime.addBinding', { name: BINDING }));
  scriptId = session
    .send('Page.addScriptToEvaluateOnNewDocument', { source })
    .then(({ identifier }) => identifier);
  options.install(scriptId);

  function forget(contextId: number): void {
    contexts.delete(contextId);
    if (link?.contextId === contextId) link = null;
  }

  function receive(contextId: number, message: BridgeMessage): void {
    switch (message.type) {
      case 'hello':
        link = { contextId, objectId: takeLink(contextId) };
        link.objectId.catch(ignore);
        return;
      case 'call':
        void answer(contextId, message.id, options.onCall(message.channel, message.args));
        return;
      case 'path':
        void answer(contextId, message.id, pathOf(message.id));
        return;
      case 'error': {
        const error = new Error(message.message);
        error.stack = message.stack;
        options.onError(error);
      }
    }
  }

  async function takeLink(contextId: number): Promise<string> {
    const { result } = await session.send('Runtime.callFunctionOn', {
      executionContextId: contextId,
      functionDeclaration: `function () {
        const link = window.${LINK};
        delete window.${LINK};
        return link;
      }`,
    });
    return result.objectId!;
  }

  async function answer(contextId: number, id: number, result: Promise<unknown>): Promise<void> {
    let message: HostMessage;
    try {
      message = { type: 'result', id, value: await result };
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      message = { type: 'failure', id, message: text };
    }
    // An answer belongs to the document that asked, not to the one that came after it.
    if (link?.contextId === contextId) post(message);
  }

  function post(message: HostMessage): void {
    if (!link) return;
    const text = nodeWire.encode(message);
    link.objectId
      .then((objectId) =>
        session.send('Runtime.callFunctionOn', {
          objectId,
          functionDeclaration: 'function (text) { this.receive(text); }',
          arguments: [{ value: text }],
        }),
      )
      // The document went while the message was on its way.
      .catch(ignore);
  }

  async function pathOf(id: number): Promise<string> {
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: await link!.objectId,
      functionDeclaration: 'function (id) { return this.takeFile(id); }',
      arguments: [{ value: id }],
    });
    const { objectId } = result;
    if (objectId === undefined) return '';
    try {
      const { path } = await session.send('DOM.getFileInfo', { objectId });
      if (path) options.onPath(path);
      return path;
    } catch {
      // Made in memory, so no file.
      return '';
    } finally {
      session.send('Runtime.releaseObject', { objectId }).catch(ignore);
    }
  }

  return {
    send: (channel, payload) => post({ type: 'event', channel, payload }),
    remove() {
      for (const remove of removals) remove();
      link = null;
      scriptId
        ?.then((identifier) =>
          session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }),
        )
        .catch(ignore);
    },
  };
}

function ignore(): void {}
