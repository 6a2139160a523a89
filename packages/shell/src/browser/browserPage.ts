import { createEmitter } from '../emitter.ts';
import { originOf, toAppUrl, toPageUrl } from '../origin.ts';
import type { Frame, Page, PageEvents } from '../page.ts';
import type { PartitionRules } from '../partitionRules.ts';
import { type BridgeHost, createBridgeHost } from './bridgeHost.ts';
import { readConsole } from './consoleMessages.ts';
import { createFrames, type Frames } from './frames.ts';
import { netError } from './netErrors.ts';
import type { BridgeOptions } from './page/installBridge.ts';
import type { PageReport, WatchOptions } from './page/watchPage.ts';
import type { Connection, Session } from './protocol.ts';
import { installWatch, readReports } from './reports.ts';

/** Where the browser has a page. */
export interface PageTarget {
  connection: Connection;
  session: Session;
  /** Also the id of its main frame. */
  targetId: string;
  /** The empty document that it begins with, of which nobody hears. */
  startUrl: string;
  /** It is the window's own document too, whose unloading may mean that the window closes. */
  isTop: boolean;
  reload: () => void;
  setMuted: (on: boolean) => void;
}

export interface BrowserPageOptions {
  kind: Page['kind'];
  rules: PartitionRules;
  watch: WatchOptions;
  /** Null: the browser's own. */
  userAgent: () => string | null;
  bridge: {
    script: string;
    sockets: () => BridgeOptions['sockets'];
    onCall: (frame: Frame | null, channel: string, args: unknown[]) => Promise<unknown>;
  } | null;
  onReport: (report: PageReport) => void;
}

export interface BrowserPage {
  readonly page: Page;
  readonly rules: PartitionRules;
  readonly emit: ReturnType<typeof createEmitter<PageEvents>>['emit'];
  /** Null while the browser has no such page. */
  readonly targetId: string | null;
  /** Moves into the browser, or into the next one after a crash, and loads what was asked for. */
  attach: (target: PageTarget) => void;
  reload: () => void;
  /** The browser has lost it. */
  detach: () => void;
  destroy: () => void;
  /** Whether the page or its embedded pages have this frame. */
  hasFrame: (frameId: string) => boolean;
  /** Also while one document takes the place of another. */
  frame: (frameId: string) => Frame | null;
  refreshFrames: () => Promise<void>;
  /** Whether another document is about to take the place of this one. */
  readonly isNavigating: boolean;
  /** Asks the host, and tells of the start. */
  mayNavigate: (request: { frameId: string; url: string; isRedirect: boolean }) => boolean;
  /** Calls back when the page gives the request up. */
  onCancel: (networkId: string | undefined, frameId: string, cancel: () => void) => () => void;
}

/** Addresses that a browser hands to another program instead of loading them. */
const OUTSIDE_SCHEME = /^(?!https?:|about:|blob:|data:|file:|javascript:|chrome)[a-z][a-z\d+.-]*:/i;

export function createBrowserPage(options: BrowserPageOptions): BrowserPage {
  const { kind, rules, bridge } = options;
  const events = createEmitter<PageEvents>();
  let target: PageTarget | null = null;
  let frames: Frames | null = null;
  let bridgeHost: BridgeHost | null = null;
  let isDestroyed = false;
  let isThrottled = true;
  let isMuted = false;
  let openWindow: Parameters<Page['onWindowOpen']>[0] = () => {};

  /** What the host asked for last, until the page leaves it. */
  let wantedUrl: string | null = null;
  /** The host's own load, which `will-navigate` doesn't ask about. */
  let expectedUrl: string | null = null;
  /** Where the main frame is on its way to, once it may go there. */
  let nextUrl: string | null = null;
  let isNavigating = false;
  const unsettled = new Set<Promise<unknown>>();
  const cancels = new Map<string, { frameId: string; cancel: () => void }>();
  const receivedPaths = new Set<string>();
  const documentRequests = new Map<string, { frameId: string; url: string }>();

  function mainFrame(): Frame {
    const frame = target && frames?.get(target.targetId);
    return frame ?? { url: wantedUrl ?? 'about:blank', origin: 'null', parent: null };
  }

  /** Commands may fail only because the page has gone, which other events tell. */
  function command(sent: Promise<unknown>): void {
    const settled: Promise<unknown> = sent.catch(() => {}).then(() => unsettled.delete(settled));
    unsettled.add(settled);
  }

  function attach(next: PageTarget): void {
    target = next;
    frames = createFrames(next.targetId);
    const { session } = next;
    follow(session, next.connection, next.targetId);
    followMainFrame(session, next);
    if (bridge) {
      readConsole(session, frames, (message) => events.emit('console', message));
      command(session.send('Runtime.enable'));
    }
    command(session.send('Emulation.setFocusEmulationEnabled', { enabled: !isThrottled }));
    if (isMuted) next.setMuted(true);
    if (wantedUrl !== null) navigate(wantedUrl);
  }

  /** What a session of the page needs, be it its own or that of a foreign site in it. */
  function follow(session: Session, connection: Connection, ownFrameId: string): void {
    frames?.follow(session);
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const inner = connection.session(sessionId);
      follow(inner, connection, targetInfo.targetId);
      command(inner.send('Runtime.runIfWaitingForDebugger'));
    });
    session.on('Page.windowOpen', ({ url }) => requestWindow(url, ownFrameId));
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      const isMainFrame = frameId === target?.targetId;
      if (disposition === 'newTab' || disposition === 'newWindow') {
        requestWindow(url, frameId);
      } else if (OUTSIDE_SCHEME.test(url)) {
        // No request follows that could be held back, and the browser starts no program.
        events.ask('will-navigate', { url, isMainFrame, frame: frames?.get(frameId) ?? null });
      } else if (isMainFrame && disposition === 'currentTab') {
        isNavigating = true;
      }
    });

    command(session.send('Page.enable'));
    command(session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }));
    // Frames of other sites wait until they are followed too.
    command(
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    );
    command(installWatch(session, options.watch));
    const userAgent = options.userAgent();
    if (userAgent !== null) command(session.send('Emulation.setUserAgentOverride', { userAgent }));
  }

  function followMainFrame(session: Session, { targetId, startUrl }: PageTarget): void {
    let isAtStart = true;
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      const sameDocument = /sameDocument/i.test(navigationType);
      // Those with a request are told of once it may go.
      if (frameId === targetId && (sameDocument || !/^https?:/.test(url))) {
        events.emit('navigate-start', { isMainFrame: true, sameDocument });
      }
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== targetId) return;
      isAtStart = frame.url + (frame.urlFragment ?? '') === startUrl;
      if (isAtStart) return;
      nextUrl = null;
      isNavigating = false;
      cancelReads(targetId);
      void readReports(session, targetId, options.onReport);
      if (frame.unreachableUrl === undefined) events.emit('navigated', { url: mainFrame().url });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const isMainFrame = frameId === targetId;
      events.emit('navigated-in-page', { url: toAppUrl(url), isMainFrame });
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === targetId) isNavigating = false;
    });
    session.on('Page.loadEventFired', () => {
      if (nextUrl === null && !isAtStart) events.emit('load-finished');
    });
    session.on('Inspector.targetCrashed', () => {
      events.emit('renderer-gone', { reason: 'crashed', exitCode: -1 });
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // No page may keep its window, or itself, open.
      if (type === 'beforeunload' && !target?.isTop) {
        command(session.send('Page.handleJavaScriptDialog', { accept: true }));
      }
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
      if (isMainFrame && canceled && nextUrl !== null) {
        // The document that was there stays, as ready as before.
        nextUrl = null;
        if (!isAtStart) events.emit('load-finished');
      }
    });
  }

  function requestWindow(url: string, frameId: string): void {
    openWindow({ url: toAppUrl(url), referrer: frames?.get(frameId)?.url ?? '' });
  }

  /** Writes may have been sent to outlive their document; reads have nobody left to read them. */
  function cancelReads(frameId: string): void {
    for (const pending of cancels.values()) if (pending.frameId === frameId) pending.cancel();
  }

  function navigate(url: string): void {
    if (!target) return;
    expectedUrl = withoutFragment(url);
    isNavigating = true;
    updateBridge(target, url);
    const { session } = target;
    // The browser's own process starts a load at once and holds back whatever the page's process has
    // not done by then, so a script installed just before would miss the document.
    void Promise.all(unsettled).then(() => {
      if (wantedUrl !== url || session !== target?.session) return;
      command(session.send('Page.navigate', { url: toPageUrl(url) }));
    });
  }

  /** The bridge belongs to the origin that the host has loaded: no other page gets it. */
  function updateBridge({ session, targetId }: PageTarget, url: string): void {
    const origin = originOf(toPageUrl(url));
    if (!bridge || origin === bridgeOrigin) return;
    bridgeOrigin = origin;
    bridgeHost?.remove();
    bridgeHost = createBridgeHost({
      session,
      mainFrameId: targetId,
      origin,
      script: bridge.script,
      sockets: bridge.sockets(),
      install: command,
      onCall: (channel, args) => bridge.onCall(mainFrame(), channel, args),
      onPath: (path) => receivedPaths.add(path),
      onError: (error) => events.emit('bridge-error', error),
    });
  }
  let bridgeOrigin: string | null = null;

  const page: Page = {
    on: events.on,
    kind,
    zoom: 1,
    get url() {
      return mainFrame().url;
    },
    get mainFrame() {
      return mainFrame();
    },
    get destroyed() {
      return isDestroyed;
    },
    load(url) {
      if (isDestroyed) return;
      wantedUrl = url;
      navigate(url);
    },
    send: (channel, payload) => bridgeHost?.send(channel, payload),
    onWindowOpen: (handler) => {
      openWindow = handler;
    },
    setThrottling(on) {
      isThrottled = on;
      if (target) {
        // A page that believes to have the focus runs at full speed, out of sight too.
        const { session } = target;
        command(session.send('Emulation.setFocusEmulationEnabled', { enabled: !on }));
      }
    },
    setMuted(on) {
      isMuted = on;
      target?.setMuted(on);
    },
    async capture(quality) {
      if (!target) throw new Error('The page is gone.');
      const { session } = target;
      const { cssVisualViewport } = await session.send('Page.getLayoutMetrics');
      const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' });
      const { data } = await session.send('Page.captureScreenshot', {
        format: 'jpeg',
        quality,
        clip: {
          x: cssVisualViewport.pageX,
          y: cssVisualViewport.pageY,
          width: cssVisualViewport.clientWidth,
          height: cssVisualViewport.clientHeight,
          scale: 1 / Number(result.value),
        },
      });
      return Buffer.from(data, 'base64');
    },
    hasReceivedPath: (path) => receivedPaths.has(path),
  };

  return {
    page,
    rules,
    emit: events.emit,
    get targetId() {
      return target?.targetId ?? null;
    },
    get isNavigating() {
      return isNavigating;
    },
    attach,
    reload() {
      isNavigating = true;
      target?.reload();
    },
    detach() {
      for (const { cancel } of cancels.values()) cancel();
      if (target) wantedUrl = mainFrame().url;
      target = null;
      bridgeHost = null;
      bridgeOrigin = null;
      nextUrl = null;
      isNavigating = false;
    },
    destroy() {
      isDestroyed = true;
      for (const { cancel } of cancels.values()) cancel();
      target = null;
    },
    hasFrame: (frameId) => frames?.has(frameId) ?? false,
    frame(frameId) {
      const frame = frames?.get(frameId) ?? null;
      if (!frame || frameId !== target?.targetId || nextUrl === null) return frame;
      // The next document's first requests can be faster than the news that it is there. So what was
      // there before counts no more, unless the two are of one origin.
      const origin = originOf(nextUrl);
      return { ...frame, origin: ['null', origin].includes(frame.origin) ? origin : 'null' };
    },
    refreshFrames: async () => frames?.refresh(),
    mayNavigate({ frameId, url, isRedirect }) {
      const isMainFrame = frameId === target?.targetId;
      const isExpected = isMainFrame && !isRedirect && url === expectedUrl;
      if (isExpected) expectedUrl = null;
      const frame = frames?.get(frameId) ?? null;
      const mayGo = isExpected || events.ask('will-navigate', { url, isMainFrame, frame });
      if (!mayGo) return false;
      if (isMainFrame) nextUrl = url;
      if (!isRedirect) events.emit('navigate-start', { isMainFrame, sameDocument: false });
      return true;
    },
    onCancel(networkId, frameId, cancel) {
      if (networkId === undefined) return () => {};
      cancels.set(networkId, { frameId, cancel });
      return () => cancels.delete(networkId);
    },
  };
}

function withoutFragment(url: string): string {
  return url.split('#', 1)[0]!;
}
