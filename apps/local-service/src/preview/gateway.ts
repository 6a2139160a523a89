import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { failureAnswer, languageOf } from '../http/answers.ts';
import { headersOf, send } from '../http/endpoint.ts';
import { forward, forwardUpgrade } from './forward.ts';
import { fileAnswer, type ProjectFile } from './fileAnswer.ts';
import { noticePage } from './noticePage.ts';
import { SHELL_PATH, shellAnswer } from './shellAnswer.ts';

/** What a host name leads to. */
export type Destination =
  | { kind: 'site'; port: number; isFramed: boolean; isOpen: boolean }
  | ({ kind: 'file' } & ProjectFile)
  | { kind: 'answer'; answer: Response };

export interface GatewayOptions {
  /** Decides by the name alone; undefined for one that was never handed out. */
  find: (name: string, request: IncomingMessage) => Destination | undefined;
  /** Where it listened the last time, so that its addresses stay the same. */
  ports: Map<string, number>;
  log: (line: string) => void;
}

export type Gateway = ReturnType<typeof createGateway>;

const DOMAIN = 'preview.localhost';
const PORT_KEY = 'previews';

/**
 * Shows the projects' sites and files, each on a host name of its own: none of them shares an origin
 * with the interface, the service or another. Whatever a request asks for, its host name alone
 * decides where it goes.
 */
export function createGateway({ find, ports, log }: GatewayOptions) {
  const server = createServer((request, response) => {
    answer(request, response).catch(async (error: unknown) => {
      if (response.headersSent) response.destroy();
      else await send(failureAnswer(error, languageOf(headersOf(request)), log), response);
    });
  });
  server.on('upgrade', upgrade);
  let opened: Promise<number> | undefined;
  /** The server itself knows them no more. */
  const sockets = new Set<Duplex>();

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const language = languageOf(headersOf(request));
    const destination = findFor(request);
    if (!destination) return send(noticePage('unknown', language), response);
    if (destination.kind === 'answer') return send(destination.answer, response);
    if (destination.kind === 'file') {
      const { pathname } = new URL(request.url ?? '', 'http://localhost');
      const found = await fileAnswer(destination, pathname);
      return send(found ?? noticePage('unknown', language), response);
    }

    const { isFramed, isOpen } = destination;
    if (isFramed && request.url?.split('?')[0] === SHELL_PATH) {
      return send(shellAnswer(destination.port), response);
    }
    // The site's worker would answer for the shell page, too, with a page that tells nothing.
    if (isFramed && request.headers['service-worker'] === 'script') {
      return void response.writeHead(403).end();
    }
    const refusal = isOpen
      ? await forward(request, response, destination)
      : ({ status: 'unreachable' } as const);
    if (refusal && !response.destroyed) await send(noticePage(refusal, language), response);
  }

  function upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    const destination = findFor(request);
    if (destination?.kind !== 'site' || !destination.isOpen) return void stream.destroy();
    sockets.add(stream.on('close', () => sockets.delete(stream)));
    forwardUpgrade(request, stream, head, destination);
  }

  function findFor(request: IncomingMessage): Destination | undefined {
    const [, name] =
      /^([a-z0-9-]+)\.preview\.localhost(?::\d+)?$/.exec(request.headers.host ?? '') ?? [];
    return name === undefined ? undefined : find(name, request);
  }

  async function listen(): Promise<number> {
    const lastPort = ports.get(PORT_KEY) ?? 0;
    try {
      server.listen(lastPort, '127.0.0.1');
      await once(server, 'listening');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
      server.listen(0, '127.0.0.1');
      await once(server, 'listening');
    }
    const { port } = server.address() as AddressInfo;
    ports.set(PORT_KEY, port);
    return port;
  }

  /** The port, on which the server listens from the first call on. */
  const open = () => (opened ??= listen());

  return {
    open,
    originOf: async (name: string) => `http://${name}.${DOMAIN}:${await open()}`,
    async close(): Promise<void> {
      if (!opened) return;
      await opened.catch(() => undefined);
      for (const socket of sockets) socket.destroy();
      server.closeAllConnections();
      server.close();
    },
  };
}
