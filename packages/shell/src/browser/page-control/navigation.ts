import type { Emitter } from '../../emitter.ts';
import { originOf, toAppUrl, toPageUrl } from '../../origin.ts';
import type { Frame, PageEvents } from '../../page.ts';
import type { PageTarget } from './browserPage.ts';
import type { Frames } from './frames.ts';
import { netError } from './netErrors.ts';

export interface DocumentRequest {
  frameId: string;
  url: string;
  isRedirect: boolean;
  /** The same for the request and all its redirects. */
  networkId: string | undefined;
}

/** Where a page's main frame goes, and what its documents have under way. */
export interface Navigation {
  /**
   * Whether the page has been told to go elsewhere and still may not want to leave. Only in this time
   * is its unloading no sign that the window closes.
   */
  readonly isLeaving: boolean;
  /** The host sends the page to this address: nobody is asked whether it may go. */
  expect: (url: string) => void;
  /** Asks the host, and tells of the start. */
  mayGo: (request: DocumentRequest) => boolean;
  /** As it is for requests, also while one document takes the place of another. */
  frame: (frameId: string) => Frame | null;
  /** Calls back when the page gives the request up. Returns the removal of the call. */
  onCancel: (networkId: string | undefined, frameId: string, cancel: () => void) => () => void;
  cancelAll: () => void;
}

export interface NavigationOptions {
  target: PageTarget;
  frames: Frames;
  events: Emitter<PageEvents>;
  /** The main frame has another document. */
  onDocument: () => void;
}

export function followNavigation(options: NavigationOptions): Navigation {
  const { target, frames, events } = options;
  const { session, targetId } = target;
  let isAtStart = true;
  /** Behind the document lies only the empty one. */
  let isFirst = false;
  /** A script or the user has sent it elsewhere, and no request has come of it yet. */
  let isSent = false;
  /** The host has. */
  let expectedUrl: string | null = null;
  /** Where the main frame is on its way to, once it may go there. */
  let next: { url: string; networkId: string | undefined } | null = null;
  const documentRequests = new Map<string, { frameId: string; url: string }>();
  const cancels = new Map<string, { frameId: string; cancel: () => void }>();

  session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    const sameDocument = /sameDocument/i.test(navigationType);
    // Those with a request are told of once it may go.
    if (frameId === targetId && (sameDocument || !/^https?:/.test(url))) {
      events.emit('navigate-start', { isMainFrame: true, sameDocument });
    }
  });
  session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    if (frameId === targetId && disposition === 'currentTab') isSent = true;
  });
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) isSent = false;
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return;
    isFirst = isAtStart;
    isAtStart = frame.url + (frame.urlFragment ?? '') === target.startUrl;
    if (isAtStart) return;
    next = null;
    expectedUrl = null;
    isSent = false;
    cancelReads();
    options.onDocument();
    const { url } = frames.get(targetId)!;
    if (frame.unreachableUrl === undefined) events.emit('navigated', { url });
  });
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    const isMainFrame = frameId === targetId;
    events.emit('navigated-in-page', { url: toAppUrl(url), isMainFrame });
  });
  session.on('Page.loadEventFired', () => {
    if (next !== null || isAtStart) return;
    // No way back may lead to the empty document. The page tells of its new one before the browser has
    // it in its history, so this waits until it has loaded.
    if (isFirst) session.tell('Page.resetNavigationHistory');
    isFirst = false;
    events.emit('load-finished');
  });

  session.on('Network.requestWillBeSent', ({ requestId, frameId, type, request }) => {
    if (type !== 'Document' || frameId === undefined) return;
    documentRequests.set(requestId, { frameId, url: toAppUrl(request.url) });
  });
  session.on('Network.loadingFinished', ({ requestId }) => documentRequests.delete(requestId));
  session.on('Network.loadingFailed', ({ requestId, errorText, canceled }) => {
    if (canceled) cancels.get(requestId)?.cancel();
    const request = documentRequests.get(requestId);
    documentRequests.delete(requestId);
    if (!request) return;
    const isMainFrame = request.frameId === targetId;
    events.emit('load-failed', { ...netError(errorText), url: request.url, isMainFrame });
    // Another load may have taken this one's place. If none has, the document that was there stays, as
    // ready as before.
    if (canceled && next?.networkId === requestId) {
      next = null;
      if (!isAtStart) events.emit('load-finished');
    }
  });

  /** Writes may have been sent to outlive their document; reads have nobody left to read them. */
  function cancelReads(): void {
    for (const { frameId, cancel } of cancels.values()) if (frameId === targetId) cancel();
  }

  return {
    get isLeaving() {
      return isSent || expectedUrl !== null;
    },
    expect(url) {
      expectedUrl = requestUrl(url);
    },
    mayGo({ frameId, url, isRedirect, networkId }) {
      const isMainFrame = frameId === targetId;
      const isExpected = isMainFrame && !isRedirect && url === expectedUrl;
      if (isMainFrame) {
        expectedUrl = null;
        isSent = false;
      }
      const frame = frames.get(frameId);
      const mayGo = isExpected || events.ask('will-navigate', { url, isMainFrame, frame });
      if (!mayGo) return false;
      if (isMainFrame) next = { url, networkId };
      if (!isRedirect) events.emit('navigate-start', { isMainFrame, sameDocument: false });
      return true;
    },
    frame(frameId) {
      const frame = frames.get(frameId);
      if (!frame || frameId !== targetId || next === null) return frame;
      // The next document's first requests can be faster than the news that it is there. So what was
      // there before counts no more, unless the two are of one origin.
      const origin = originOf(next.url);
      return { ...frame, origin: ['null', origin].includes(frame.origin) ? origin : 'null' };
    },
    onCancel(networkId, frameId, cancel) {
      if (networkId === undefined) return () => {};
      cancels.set(networkId, { frameId, cancel });
      return () => cancels.delete(networkId);
    },
    cancelAll() {
      for (const { cancel } of cancels.values()) cancel();
    },
  };
}

/** The address as its request will name it. */
function requestUrl(url: string): string {
  const parsed = URL.parse(toPageUrl(url));
  if (!parsed) return url;
  parsed.hash = '';
  return toAppUrl(parsed.href);
}
