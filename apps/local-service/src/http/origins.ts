import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { ServiceError } from '../operation.ts';
import { errorAnswer, languageOf } from './answers.ts';

const ALLOWED_HEADERS = 'authorization, content-type, idempotency-key, accept-language';
const ALLOWED_METHODS = 'GET, POST, PUT, PATCH, DELETE';
const EXPOSED_HEADERS = 'Retry-After';

/** The packaged pages have an address that nobody else can have: no name ends with “invalid”. */
const PACKAGED_ORIGINS = ['app://bundle', 'https://bundle.invalid'];

/**
 * Lets the interface call an endpoint: the packaged pages, and those that come from the address that
 * they call. Others are refused, also from this machine, where a development server may show anything:
 * a site open in the same browser could otherwise sign itself in here.
 */
export function forInterface(
  endpoint: (request: Request, url: URL) => Promise<Response>,
): (request: Request, url: URL) => Promise<Response> {
  return async (request, url) => {
    const origin = request.headers.get('origin');
    const isOwn = !origin || origin === url.origin || PACKAGED_ORIGINS.includes(origin);
    if (!isOwn || !isLocalAddress(url.origin)) {
      return errorAnswer(new ServiceError('FORBIDDEN'), languageOf(request.headers));
    }

    const answer =
      request.method === 'OPTIONS'
        ? new Response(null, { status: 204 })
        : await endpoint(request, url);
    if (origin) {
      answer.headers.set('access-control-allow-origin', origin);
      answer.headers.set('access-control-allow-headers', ALLOWED_HEADERS);
      answer.headers.set('access-control-allow-methods', ALLOWED_METHODS);
      answer.headers.set('access-control-expose-headers', EXPOSED_HEADERS);
      answer.headers.append('vary', 'origin');
    }
    return answer;
  };
}

/** Who may frame the service's pages: those of this machine, and the packaged ones. */
export const EMBEDDERS = 'http://localhost:* http://127.0.0.1:* https://bundle.invalid';

/**
 * Whether a socket comes from one of the service's own pages. Those of other sites must not ride on
 * the user's cookie, nor those whose name leads here.
 */
export function isOwnSocket({ headers: { origin, host } }: IncomingMessage): boolean {
  const isOwnPage = !origin || URL.parse(origin)?.host === host;
  return isOwnPage && isLocalAddress(`http://${host}`);
}

export function refuseUpgrade(stream: Duplex): void {
  stream.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n');
}

/** Whether another page has led here, by a link for instance. Those of this machine are no better. */
export function isFromOtherPage({ headers }: Request): boolean {
  return ['cross-site', 'same-site'].includes(headers.get('sec-fetch-site') ?? '');
}

/** Whether the address names this machine, and not some site whose name leads to it. */
export function isLocalAddress(address: string): boolean {
  return /^(localhost|127(\.\d+){3}|\[::1\])$/.test(URL.parse(address)?.hostname ?? '');
}
