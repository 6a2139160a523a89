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

/** How long a read may first go without an answer. */
const READ_PATIENCE_MS = 5000;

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

  const isRead = method === 'GET' || method === 'HEAD';
  const send = (until: AbortSignal) =>
    fetch(target, {
      method,
      headers: requestHeaders,
      ...(!isRead && body !== null && { body, duplex: 'half' }),
      redirect: 'manual',
      signal: until,
    });
  const answer = await (isRead ? read(send, signal) : send(signal));

  const headers = new Headers(answer.headers);
  for (const name of DROP_RESPONSE_HEADERS) headers.delete(name);
  for (const [name, value] of Object.entries(PROXY_RESPONSE_HEADERS)) headers.set(name, value);
  return { status: answer.status, statusText: answer.statusText, headers, body: answer.body };
}

/**
 * A connection that is kept open may be dead without a sign: the computer slept, or has gone to another
 * network. What is sent over it gets no answer for minutes. So it is sent again, over another one, and
 * that has more time: the service may just be slow.
 */
async function read(
  send: (until: AbortSignal) => Promise<Response>,
  signal: AbortSignal,
  patienceMs = READ_PATIENCE_MS,
): Promise<Response> {
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), patienceMs);
  try {
    return await send(AbortSignal.any([signal, patience.signal]));
  } catch (error) {
    if (signal.aborted || !patience.signal.aborted) throw error;
    return await read(send, signal, 2 * patienceMs);
  } finally {
    clearTimeout(timer);
  }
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
