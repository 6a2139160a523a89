import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { FolderInUseError, lockFolder } from './folderLock.ts';
import { createService, type Service, type ServiceOptions } from './service.ts';

export { FolderInUseError } from './folderLock.ts';
export { SERVICE_PATHS } from './service.ts';

export interface LocalServiceOptions extends ServiceOptions {
  /** A free one when absent. */
  port?: number;
}

export interface LocalService extends Service {
  /** The API base, as in `http://127.0.0.1:4100`. */
  url: string;
  close: () => Promise<void>;
}

/** Starts the service by itself; it listens on this machine alone. */
export async function startLocalService(options: LocalServiceOptions = {}): Promise<LocalService> {
  const { publish, ...service } = await openService(options);
  const server = createServer((request, response) => {
    void service.handle(request, response).then((isAnswered) => {
      if (!isAnswered) response.writeHead(404).end();
    });
  });
  // A client that was busy for a while sends its next request before it learns that this side has
  // closed the idle connection, and that request is lost.
  server.keepAliveTimeout = 60_000;
  server.on('upgrade', (request, stream, head) => {
    if (!service.upgrade(request, stream, head)) stream.destroy();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  }).catch(async (error: unknown) => {
    await service.stop();
    throw error;
  });
  const url = `http://127.0.0.1:${portOf(server)}`;
  publish(url);

  return {
    ...service,
    url,
    async close() {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await service.stop();
      await closed;
    },
  };
}

const SUCCESSION_MS = 1_000;

/**
 * Uses the service of another process, which has the folder and answers at `url`. When that ends, this
 * process goes on in its place.
 */
export function joinLocalService(
  url: string,
  options: LocalServiceOptions,
): Pick<LocalService, 'url' | 'close'> {
  const port = Number(new URL(url).port);
  const left = new AbortController();

  async function succeed(): Promise<LocalService | undefined> {
    while (!left.signal.aborted) {
      try {
        return await startLocalService({ ...options, port });
      } catch (error) {
        if (!(error instanceof FolderInUseError)) throw error;
      }
      await sleep(SUCCESSION_MS, undefined, left).catch(() => {});
    }
    return undefined;
  }

  const successor = succeed().catch((error: Error) => {
    console.error(`The local service has ended. ${error.message}`);
  });
  return {
    url,
    async close() {
      left.abort();
      await (await successor)?.close();
    },
  };
}

type Next = (error?: unknown) => void;
type Handler = (request: IncomingMessage, response: ServerResponse, next: Next) => void;

/**
 * Lets another server answer the service's addresses. What it doesn't know goes on to `next`. While
 * another service has the folder, this one starts fresh and keeps nothing.
 */
export async function attachLocalService(
  middlewares: { use: (handler: Handler) => unknown },
  httpServer: Server | null,
  options: ServiceOptions = {},
): Promise<Service> {
  const { publish, ...service } = await openService(options).catch((error: unknown) => {
    if (!(error instanceof FolderInUseError)) throw error;
    console.warn(`${error.message} Until then this one starts afresh and keeps nothing.`);
    return openService({ ...options, folder: undefined });
  });
  middlewares.use((request, response, next) => {
    service.handle(request, response).then((isAnswered) => {
      if (!isAnswered) next();
    }, next);
  });
  httpServer?.on('upgrade', service.upgrade);
  httpServer?.on('listening', () => publish(`http://localhost:${portOf(httpServer)}`));
  const forget = atProcessEnd(service.leave);
  httpServer?.on('close', () => void service.stop().then(forget));
  return service;
}

/** A service with its folder to itself. */
async function openService(options: ServiceOptions) {
  const lock = options.folder === undefined ? undefined : await lockFolder(options.folder);
  try {
    const service = await createService(options);
    return {
      ...service,
      publish: (url: string): void => lock?.publish(url),
      async stop(): Promise<void> {
        await service.stop();
        lock?.release();
      },
    };
  } catch (error) {
    lock?.release();
    throw error;
  }
}

function portOf(server: Server): number {
  return (server.address() as AddressInfo).port;
}

/** Ctrl+C ends a development server without closing it. Returns the removal of the listeners. */
function atProcessEnd(run: () => void): () => void {
  function interrupt(): void {
    run();
    forget();
    if (process.listenerCount('SIGINT') === 0) process.kill(process.pid, 'SIGINT');
  }
  function forget(): void {
    process.off('exit', run);
    process.off('SIGINT', interrupt);
  }
  process.on('exit', run);
  process.on('SIGINT', interrupt);
  return forget;
}
