import { APP_ORIGIN, PAGE_ORIGIN, toAppUrl } from '../../origin.ts';
import type { Frame } from '../../page.ts';
import type { PageReply, PageRequest, RequestInfo } from '../../partition.ts';
import type { BrowserPage } from '../page-control/browserPage.ts';
import type { Connection, Protocol } from '../protocol.ts';

type Paused = Protocol.Fetch.RequestPausedEvent;

/**
 * What a window's frame begins and ends with. The browser gives each site a process of its own, and starting
 * one takes long: from here the interface finds it running.
 */
export const EMPTY_APP_PAGE = `${PAGE_ORIGIN}/empty`;
// Made when somebody asks: the first `Headers` loads all of Node's `fetch`, for which the browser must
// not wait.
const emptyReply = (): PageReply => ({
  status: 200,
  statusText: '',
  headers: new Headers({ 'content-type': 'text/html' }),
  body: new Uint8Array(),
});

export interface RequestHookOptions {
  connection: Connection;
  pages: () => Iterable<BrowserPage>;
  /** Added to what a page's policy lets it connect to. */
  relay: string;
}

/**
 * Answers the private origin and guards every navigation, for all pages, frames and workers of the
 * browser. A paused request holds its page, so each gets an answer, whatever happens.
 */
export function hookRequests({ connection, pages, relay }: RequestHookOptions): Promise<void> {
  connection.on('Fetch.requestPaused', (paused) => {
    decide(paused).catch(() => {
      // A refusal as well, unless the page has gone: then nothing waits any more.
      connection.tell('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' });
    });
  });

  return connection.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${PAGE_ORIGIN}/*` },
      { urlPattern: '*', resourceType: 'Document' as const },
    ],
  });

  async function decide(paused: Paused): Promise<void> {
    const { requestId, request, frameId, resourceType, networkId } = paused;
    const isPrivate = request.url.startsWith(`${PAGE_ORIGIN}/`);
    const isDocument = resourceType === 'Document';
    const page = await pageOf(frameId);

    if (!page && request.url === EMPTY_APP_PAGE) return fulfill(requestId, emptyReply());
    if (isDocument) {
      const url = toAppUrl(request.url);
      const isRedirect = paused.redirectedRequestId !== undefined;
      // "Aborted" leaves the page as it is. Any other reason would show an error in its place.
      if (!page?.navigation?.mayGo({ frameId, url, isRedirect, networkId }))
        return fail(requestId, 'Aborted');
    }
    if (!isPrivate) {
      await connection.send('Fetch.continueRequest', { requestId });
      return;
    }
    const reply = page && (await answer(page, paused));
    if (!reply) return fail(requestId, isDocument ? 'Aborted' : 'BlockedByClient');
    await fulfill(requestId, reply);
  }

  async function pageOf(frameId: string): Promise<BrowserPage | null> {
    const find = () => [...pages()].find((page) => page.hasFrame(frameId)) ?? null;
    const known = find();
    if (known) return known;
    await Promise.all([...pages()].map((page) => page.refreshFrames()));
    return find();
  }

  /** Null: this page, or this frame in it, has no part in the private origin. */
  async function answer(page: BrowserPage, paused: Paused): Promise<PageReply | null> {
    const { request, frameId, resourceType, networkId } = paused;
    const url = toAppUrl(request.url);
    const frameOrigin = originOfRequest(page.navigation?.frame(frameId) ?? null, request);
    const info: RequestInfo = { url, frameOrigin, resourceType: resourceType.toLowerCase() };
    // The packaged pages load in a window's own frame alone, and only they get their files.
    const isFile =
      resourceType === 'Document' ? frameId === page.targetId : frameOrigin === APP_ORIGIN;
    if (!isFile && !page.rules.hasRequestRule(url)) return null;
    if (isFile && page.page.kind === 'window' && request.url === EMPTY_APP_PAGE)
      return emptyReply();

    const abort = new AbortController();
    const isRead = request.method === 'GET' || request.method === 'HEAD';
    const settled = page.navigation?.onCancel(networkId, isRead ? frameId : '', () =>
      abort.abort(),
    );
    try {
      const pageRequest: PageRequest = {
        url,
        method: request.method,
        headers: new Headers(request.headers),
        body: bodyOf(request),
        signal: abort.signal,
      };
      const reply = await page.rules.answer(info, pageRequest);
      // All of it before the page counts as served: until then it may still give the request up.
      return reply && { ...reply, body: await bytesOf(reply.body) };
    } finally {
      settled?.();
    }
  }

  async function fulfill(requestId: string, reply: PageReply): Promise<void> {
    const body = await bytesOf(reply.body);
    await connection.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: reply.status,
      ...(reply.statusText && { responsePhrase: reply.statusText }),
      responseHeaders: [...reply.headers].map(([name, value]) => ({
        name,
        value: name === 'content-security-policy' ? allowRelay(value) : value,
      })),
      body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64'),
    });
  }

  function allowRelay(policy: string): string {
    return policy.replace(/(^|;)\s*connect-src [^;]*/i, (directive) => `${directive} ${relay}`);
  }

  async function fail(requestId: string, errorReason: Protocol.Network.ErrorReason): Promise<void> {
    await connection.send('Fetch.failRequest', { requestId, errorReason });
  }
}

/** A request to another origin names its own, which is surer than what is known of the frame. */
function originOfRequest(
  frame: Frame | null,
  { headers }: Protocol.Network.Request,
): string | null {
  const own = headers.Origin ?? headers.origin;
  return own === undefined || own === PAGE_ORIGIN ? (frame?.origin ?? null) : toAppUrl(own);
}

async function bytesOf(body: PageReply['body']): Promise<Uint8Array> {
  return body instanceof Uint8Array ? body : new Response(body).bytes();
}

function bodyOf({ postDataEntries }: Protocol.Network.Request): PageRequest['body'] {
  if (!postDataEntries) return null;
  const parts = postDataEntries.map(({ bytes }) => {
    // The browser keeps the content of a file in a form to itself. Better no request than a torn one.
    if (bytes === undefined) throw new Error('A form with a file in it can’t be passed on.');
    return Buffer.from(bytes, 'base64');
  });
  return new Blob(parts).stream();
}
