/*
 * Serves one small site on the port in `PORT`, with a behaviour chosen once at the start by the
 * first argument.
 */
import { createServer, type ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';

// Sites that are hard to preview. The first argument names one.
const FIRST_ANSWER_MS = 20_000;

const trials: Record<string, (response: ServerResponse, url: string) => unknown> = {
  /** Compiles for a while before it answers for the first time. */
  slow: async (response) => {
    // Requests that come during the wait are all held, and answered together when it ends.
    await ready;
    send(response, 'Ready at last');
  },
  noframe(response) {
    response.setHeader('x-frame-options', 'DENY');
    send(response, 'Shown in a window of its own alone');
  },
  redirect(response, url) {
    // `/old` leads to `/new` by a 302, so the address changes without a click; other paths show
    // the start page.
    if (url === '/old') response.writeHead(302, { location: '/new' }).end();
    else if (url === '/new') send(response, 'The new page', '<a href="/">Back to the start</a>');
    else send(response, 'Start', '<a href="/old">The old page</a>');
  },
};

/**
 * One promise is shared by all requests, so the wait happens once in the life of the process.
 */
const { promise: ready, resolve: finish } = Promise.withResolvers<void>();
let isAsked = false;

/**
 * A missing or unknown name falls back to `redirect`.
 */
const show = trials[process.argv[2] ?? ''] ?? trials.redirect!;
createServer((request, response) => {
  // The clock starts with the first request and not with the process, so the port is open while
  // the answer is still awaited.
  if (!isAsked) void sleep(FIRST_ANSWER_MS).then(finish);
  isAsked = true;
  void show(response, request.url ?? '/');
}).listen(process.env.PORT);

function send(response: ServerResponse, title: string, content = ''): void {
  response.setHeader('content-type', 'text/html; charset=utf-8');
  response.end(`<!doctype html><title>${title}</title><h1>${title}</h1>${content}`);
}
