import type { IncomingMessage, ServerResponse } from 'node:http';

type Next = () => void;
type Handler = (request: IncomingMessage, response: ServerResponse, next: Next) => void;

/** Lets another server answer the service's addresses. What it doesn't know goes on to `next`. */
export function attachLocalService(middlewares: { use: (handler: Handler) => unknown }): void {
  middlewares.use((request, response, next) => {
    if (request.url !== '/healthz') return next();
    response.setHeader('content-type', 'application/json');
    response.end('{"status":"ok"}');
  });
}
