import { ServiceError } from '../operation.ts';
import { errorAnswer, languageOf } from './answers.ts';

const ALLOWED_HEADERS = 'authorization, content-type, idempotency-key, accept-language';
const ALLOWED_METHODS = 'GET, POST, PUT, PATCH, DELETE';
const EXPOSED_HEADERS = 'Retry-After';

/**
 * Lets pages of this machine call an endpoint from any port, and the packaged ones too. Others
 * are refused: a site open in the same browser could otherwise sign itself in here.
 */
export function forLocalPages(
  endpoint: (request: Request, url: URL) => Promise<Response>,
): (request: Request, url: URL) => Promise<Response> {
  return async (request, url) => {
    const origin = request.headers.get('origin');
    if (!isLocalAddress(url.origin) || (origin && !isLocalAddress(origin))) {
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

/** Whether a page of another site has led here, by a link for instance. */
export function isFromOtherSite({ headers }: Request): boolean {
  return headers.get('sec-fetch-site') === 'cross-site';
}

/** The packaged pages have an address that nobody else can have: no name ends with “invalid”. */
export function isLocalAddress(address: string): boolean {
  const url = URL.parse(address);
  if (!url) return false;
  const isPackaged = url.protocol === 'app:' || url.origin === 'https://bundle.invalid';
  return isPackaged || /^(localhost|127(\.\d+){3}|\[::1\])$/.test(url.hostname);
}
