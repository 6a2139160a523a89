import { APP_ORIGIN, isSameOrigin, originOf } from '@qd/shell/origin.ts';
import type { PageReply, PageRequest, Partition } from '@qd/shell/partition.ts';
import type { Log } from '../log/fileLog.ts';

const API_PREFIX = '/api/';

/** What only the page's own origin concerns. */
const DROP_REQUEST_HEADERS = ['origin', 'referer', 'cookie', 'host'];
/** The body has been decoded on its way, and the service's cookies are not for the page. */
const DROP_RESPONSE_HEADERS = [
  'set-cookie',
  'content-encoding',
  'content-length',
  'transfer-encoding',
];
/** An answer that is opened as a document can run nothing. */
const PROXY_RESPONSE_HEADERS = {
  'Content-Security-Policy': "sandbox; default-src 'none'",
  'X-Content-Type-Options': 'nosniff',
};

/** Where the service has what a page asks for below `/api/`; null when the page asks for a file. */
export function proxyTarget(url: string, apiBase: string): URL | null {
  const request = URL.parse(url);
  if (request?.host !== 'bundle' || !request.pathname.startsWith(API_PREFIX)) return null;

  const api = new URL(apiBase);
  const path = `${api.pathname.replace(/\/$/, '')}/${request.pathname.slice(API_PREFIX.length)}`;
  // A path that begins with two slashes names another host.
  const target = URL.parse(path + request.search, api.origin);
  return target?.origin === api.origin ? target : null;
}

/** Carries a page's request to the service and the answer back, both as streams. */
export async function proxyApi(
  request: PageRequest,
  target: URL,
  fetch: Partition['fetch'],
): Promise<PageReply> {
  const { method, body, signal } = request;
  const requestHeaders = new Headers(request.headers);
  for (const name of DROP_REQUEST_HEADERS) requestHeaders.delete(name);
  // `fetch` asks for the encodings that it can decode; the browser knows more.
  requestHeaders.delete('accept-encoding');

  const hasBody = method !== 'GET' && method !== 'HEAD' && body !== null;
  const answer = await fetch(target, {
    method,
    headers: requestHeaders,
    ...(hasBody && { body, duplex: 'half' }),
    redirect: 'manual',
    signal,
  });

  const headers = new Headers(answer.headers);
  for (const name of DROP_RESPONSE_HEADERS) headers.delete(name);
  for (const [name, value] of Object.entries(PROXY_RESPONSE_HEADERS)) headers.set(name, value);
  return { status: answer.status, statusText: answer.statusText, headers, body: answer.body };
}

/** Lets only the interface itself call the service: no frame in it, whatever that shows. */
export function guardProxyInitiator(
  partition: Partition,
  testUrl: string | undefined,
  log: Log,
): void {
  partition.beforeRequest(APP_ORIGIN + API_PREFIX, ({ frameOrigin, resourceType }) => {
    if (isAllowedProxyInitiator(frameOrigin, testUrl)) return true;
    const origin = frameOrigin ?? '无';
    log(`[api-proxy] 拒绝：发起方不是随包界面 origin=${origin} type=${resourceType}`);
    return false;
  });
}

function isAllowedProxyInitiator(frameOrigin: string | null, testUrl?: string): boolean {
  if (frameOrigin === null) return false;
  return (
    frameOrigin === APP_ORIGIN ||
    (testUrl !== undefined && isSameOrigin(frameOrigin, originOf(testUrl)))
  );
}

/** The realtime socket goes straight to the service, which knows no origin but its own. */
export function rewriteWsOrigin(partition: Partition, apiBase: string): void {
  const api = new URL(apiBase);
  partition.beforeSocket(api.origin.replace(/^http/, 'ws'), (headers) => {
    if (headers.get('origin') !== APP_ORIGIN) return headers;
    const rewritten = new Headers(headers);
    rewritten.set('Origin', api.origin);
    return rewritten;
  });
}
