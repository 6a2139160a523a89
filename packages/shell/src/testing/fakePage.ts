import { createEmitter, type Emitter } from '../emitter.ts';
import { originOf } from '../origin.ts';
import { type Frame, LOAD_ABORTED, type Page, type PageEvents } from '../page.ts';
import { nodeWire } from '../wire.ts';

export interface FakePage extends Page {
  /** Whatever else happens in a page: console messages, titles, hangs. */
  readonly emit: Emitter<PageEvents>['emit'];
  /** What the host has sent, as copies. */
  readonly sent: readonly { channel: string; payload: unknown }[];
  readonly throttled: boolean;
  readonly muted: boolean;
  /** Its document has something to lose. */
  isUnsaved: boolean;
  /** What `capture` gives; a rejection by `null`. */
  picture: Uint8Array | null;
  /** The user hands a file over and the bridge gives its path. */
  receivePath: (path: string) => void;
  /** Ends the load that `load` or `navigate` began. Without one it throws. */
  finishLoad: () => void;
  failLoad: (code: number, text: string) => void;
  /**
   * The page, or the frame given, goes to another document. False: the host prevented it. Also plays
   * a redirect of a load under way.
   */
  navigate: (url: string, frame?: Frame) => boolean;
  navigateWithin: (url: string) => void;
  requestWindow: (url: string, referrer?: string) => void;
  crash: () => void;
  /** A call by the bridge script of the main frame, or by any other frame given, null included. */
  invoke: (channel: string, ...args: unknown[]) => Promise<unknown>;
  invokeFrom: (frame: Frame | null, channel: string, ...args: unknown[]) => Promise<unknown>;
}

export interface FakePageOptions {
  kind: Page['kind'];
  record: (call: string) => void;
  call: (page: Page, frame: Frame | null, channel: string, args: unknown[]) => Promise<unknown>;
}

export function fakeFrame(url: string, parent: Frame | null = null): Frame {
  return { url, origin: originOf(url), parent };
}

/** Returns the page and what ends it. */
export function createFakePage(options: FakePageOptions): { page: FakePage; destroy: () => void } {
  const { record, call } = options;
  const events = createEmitter<PageEvents>();
  const sent: { channel: string; payload: unknown }[] = [];
  const receivedPaths = new Set<string>();
  let openWindow: Parameters<Page['onWindowOpen']>[0] = () => {};
  let mayLose: Parameters<Page['onUnsaved']>[0] = async () => true;
  let url = 'about:blank';
  let loading: string | null = null;
  let isDestroyed = false;
  let isThrottled = true;
  let isMuted = false;

  /** Ends the pending load and gives its address. */
  function endLoad(): string {
    const target = loading;
    if (target === null) throw new Error('No load is under way.');
    loading = null;
    return target;
  }

  function startLoad(target: string): void {
    const replaced = loading;
    loading = target;
    if (replaced !== null) fail(replaced, LOAD_ABORTED, 'ERR_ABORTED');
    events.emit('navigate-start', { isMainFrame: true, sameDocument: false });
  }

  function fail(target: string, code: number, text: string): void {
    events.emit('load-failed', { code, text, url: target, isMainFrame: true });
    // The document that was there stays, as ready as before.
    if (code === LOAD_ABORTED && loading === null && url !== 'about:blank') {
      events.emit('load-finished');
    }
  }

  const page: FakePage = {
    on: events.on,
    emit: events.emit,
    kind: options.kind,
    sent,
    isUnsaved: false,
    picture: new Uint8Array([0xff, 0xd8, 0xff]),
    zoom: 1,
    get url() {
      return url;
    },
    get mainFrame() {
      return fakeFrame(url);
    },
    get destroyed() {
      return isDestroyed;
    },
    get throttled() {
      return isThrottled;
    },
    get muted() {
      return isMuted;
    },

    load(target) {
      if (isDestroyed) return;
      record(`page.load ${target}`);
      // The browser hears of it in a later turn.
      queueMicrotask(() => {
        if (!isDestroyed) startLoad(target);
      });
    },
    send(channel, payload) {
      if (isDestroyed) return;
      sent.push({ channel, payload: copy(payload) });
    },
    onWindowOpen: (handler) => {
      openWindow = handler;
    },
    onUnsaved: (handler) => {
      mayLose = handler;
    },
    mayUnload: async () => !page.isUnsaved || mayLose(),
    setThrottling: (on) => {
      isThrottled = on;
    },
    setMuted: (on) => {
      isMuted = on;
    },
    async capture() {
      if (isDestroyed || !page.picture) throw new Error('The page is gone.');
      return page.picture;
    },
    hasReceivedPath: (path) => receivedPaths.has(path),
    receivePath: (path) => void receivedPaths.add(path),

    finishLoad() {
      url = endLoad();
      events.emit('navigated', { url });
      events.emit('load-finished');
    },
    failLoad: (code, text) => fail(endLoad(), code, text),
    navigate(target, frame) {
      const isMainFrame = frame === undefined || frame.parent === null;
      const mayGo = events.ask('will-navigate', {
        url: target,
        isMainFrame,
        frame: frame ?? page.mainFrame,
      });
      if (!mayGo) {
        if (isMainFrame && loading !== null) fail(endLoad(), LOAD_ABORTED, 'ERR_ABORTED');
        return false;
      }
      if (!isMainFrame) events.emit('navigate-start', { isMainFrame, sameDocument: false });
      else if (loading === null) startLoad(target);
      else loading = target;
      return true;
    },
    navigateWithin(target) {
      events.emit('navigate-start', { isMainFrame: true, sameDocument: true });
      url = target;
      events.emit('navigated-in-page', { url, isMainFrame: true });
    },
    requestWindow: (target, referrer = '') => openWindow({ url: target, referrer }),
    crash: () => events.emit('renderer-gone', { reason: 'crashed', exitCode: 139 }),
    invoke: (channel, ...args) => page.invokeFrom(page.mainFrame, channel, ...args),
    async invokeFrom(frame, channel, ...args) {
      const received = copy(args) as unknown[];
      try {
        return copy(await call(page, frame, channel, received));
      } catch (error) {
        throw new Error(error instanceof Error ? error.message : String(error), { cause: error });
      }
    },
  };

  return {
    page,
    destroy: () => {
      isDestroyed = true;
    },
  };
}

/** As the data looks on the other side. */
function copy(value: unknown): unknown {
  return nodeWire.decode(nodeWire.encode(value));
}
