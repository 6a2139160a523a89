import {
  request as openRequest,
  type ClientRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type ServerResponse,
} from 'node:http';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { splitCookies } from './ownerMarks.ts';

export interface Site {
  port: number;
  /** It shows inside a page of another site. */
  isFramed: boolean;
}

/** Why a site doesn't show, where its own answer can't tell. */
export type Refusal = { status: 'unreachable' } | { status: 'frame_blocked'; policy: string };

/**
 * Hands a request on to a server of this machine, which takes it for one to `localhost:<port>`.
 * Where there is nothing to show, the answer is left to the caller.
 */
export async function forward(
  request: IncomingMessage,
  response: ServerResponse,
  site: Site,
): Promise<Refusal | undefined> {
  const onward = requestTo(site, request);
  response.on('close', () => onward.destroy());
  request.pipe(onward);
  try {
    const answer = await answerOf(onward);
    const policy = site.isFramed && isPage(request) ? framePolicyOf(answer.headers) : undefined;
    if (policy) {
      onward.destroy();
      return { status: 'frame_blocked', policy };
    }
    response.writeHead(answer.statusCode ?? 502, answerHeaders(answer.headers, site));
    // Events that a server sends now and then have to arrive one by one.
    response.flushHeaders();
    await pipeline(answer, response);
  } catch {
    if (!response.headersSent) return { status: 'unreachable' };
    // Either side may leave in the middle.
    response.destroy();
  }
  return undefined;
}

/** Connects a socket's two ends once the server has agreed. */
export function forwardUpgrade(
  request: IncomingMessage,
  stream: Duplex,
  head: Buffer,
  site: Site,
): void {
  const onward = requestTo(site, request);
  stream.on('error', () => onward.destroy()).on('close', () => onward.destroy());
  onward.on('error', () => stream.destroy());
  onward.on('upgrade', (answer, server, serverHead) => {
    stream.write(statusLines(answer));
    stream.write(serverHead);
    server.write(head);
    server.on('error', () => stream.destroy()).on('close', () => stream.destroy());
    stream.on('close', () => server.destroy());
    server.pipe(stream).pipe(server);
  });
  // Refused. The browser shows no page that came this way, so the status is enough.
  onward.on('response', (answer) => {
    answer.resume();
    stream.end(`HTTP/1.1 ${answer.statusCode} Refused\r\nConnection: close\r\n\r\n`);
  });
  onward.end();
}

function requestTo({ port }: Site, request: IncomingMessage): ClientRequest {
  return openRequest({
    // Some servers listen on `::1` alone.
    host: 'localhost',
    port,
    method: request.method,
    path: request.url,
    headers: requestHeaders(request.headers, port),
    // A kept connection would fail after a restart of the server.
    agent: false,
  });
}

function answerOf(request: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.on('response', resolve).on('error', reject);
    request.on('close', () => reject(new Error('The server has closed the connection')));
  });
}

/** Servers for development refuse other hosts than their own, and sockets of other origins. */
function requestHeaders(headers: IncomingHttpHeaders, port: number): OutgoingHttpHeaders {
  const own = `http://${headers.host}`;
  const target = `http://localhost:${port}`;
  const sent: OutgoingHttpHeaders = { ...headers, host: `localhost:${port}` };
  if (headers.origin === own) sent.origin = target;
  if (headers.referer?.startsWith(`${own}/`)) {
    sent.referer = target + headers.referer.slice(own.length);
  }
  sent.cookie = splitCookies(headers).others;
  if (!sent.cookie) delete sent.cookie;
  if (!headers.upgrade) sent.connection = 'close';
  return sent;
}

/** They describe one connection, and each side has its own. */
const CONNECTION_HEADERS = ['connection', 'keep-alive', 'transfer-encoding'];

function answerHeaders(headers: IncomingHttpHeaders, site: Site): OutgoingHttpHeaders {
  const kept = Object.entries(headers).filter(([name]) => !CONNECTION_HEADERS.includes(name));
  const { location, 'set-cookie': cookies } = headers;
  return {
    ...Object.fromEntries(kept),
    ...(location && { location: ownLocation(location, site) }),
    ...(cookies && { 'set-cookie': cookies.map((cookie) => ownCookie(cookie, site)) }),
  };
}

/** A redirect to the server's own address stays on the gateway. */
function ownLocation(location: string, { port }: Site): string {
  const url = URL.parse(location);
  const isOwn = url && /^(localhost|127\.0\.0\.1|\[::1\])$/.test(url.hostname);
  if (!isOwn || Number(url.port || 80) !== port) return location;
  return url.pathname.replace(/^\/+/, '/') + url.search + url.hash;
}

/**
 * The cookie belongs to the gateway's host. In a frame below another site, browsers keep only those
 * that say they are meant for it.
 */
function ownCookie(cookie: string, { isFramed }: Site): string {
  const replaced = isFramed ? /^(domain|samesite|secure|partitioned)\b/i : /^domain\b/i;
  const [pair = '', ...attributes] = cookie.split(/;\s*/);
  const kept = attributes.filter((attribute) => !replaced.test(attribute));
  const framed = isFramed ? ['SameSite=None', 'Secure', 'Partitioned'] : [];
  return [pair, ...kept, ...framed].join('; ');
}

/** What forbids the page to show in a frame of another site. */
function framePolicyOf(headers: IncomingHttpHeaders): string | undefined {
  const ancestors = String(headers['content-security-policy'] ?? '')
    .split(/[;,]/)
    .map((directive) => directive.trim())
    .find((directive) => /^frame-ancestors\b/i.test(directive));
  // Where a page has both, browsers heed this one alone.
  if (ancestors) return /\s\*(\s|$)/.test(ancestors) ? undefined : ancestors;
  const options = headers['x-frame-options'];
  return options && `X-Frame-Options: ${String(options)}`;
}

function isPage({ headers }: IncomingMessage): boolean {
  return headers['sec-fetch-dest'] === 'iframe';
}

function statusLines({ statusCode, statusMessage, rawHeaders }: IncomingMessage): string {
  const lines = [`HTTP/1.1 ${statusCode} ${statusMessage}`];
  for (let index = 0; index < rawHeaders.length; index += 2) {
    lines.push(`${rawHeaders[index]}: ${rawHeaders[index + 1]}`);
  }
  return `${lines.join('\r\n')}\r\n\r\n`;
}
