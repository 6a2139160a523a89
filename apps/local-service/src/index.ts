import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { createService, type Service, type ServiceOptions } from './service.ts';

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
  const service = await createService(options);
  const server = createServer((request, response) => {
    void service.handle(request, response).then((isAnswered) => {
      if (!isAnswered) response.writeHead(404).end();
    });
  });
  server.on('upgrade', (request, stream, head) => {
    if (!service.upgrade(request, stream, head)) stream.destroy();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });

  return {
    ...service,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await service.stop();
      await closed;
    },
  };
}

type Next = (error?: unknown) => void;
type Handler = (request: IncomingMessage, response: ServerResponse, next: Next) => void;

/** Lets another server answer the service's addresses. What it doesn't know goes on to `next`. */
export async function attachLocalService(
  middlewares: { use: (handler: Handler) => unknown },
  httpServer: Server | null,
  options: ServiceOptions = {},
): Promise<Service> {
  const service = await createService(options);
  middlewares.use((request, response, next) => {
    service.handle(request, response).then((isAnswered) => {
      if (!isAnswered) next();
    }, next);
  });
  httpServer?.on('upgrade', service.upgrade);
  const forget = atProcessEnd(service.leave);
  httpServer?.on('close', () => void service.stop().then(forget));
  return service;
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
