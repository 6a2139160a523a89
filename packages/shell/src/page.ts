import type { EventSource, Preventable } from './events.ts';

/**
 * A web page in a window or a view. Pages can't embed others as views, and none can refuse to
 * unload by itself.
 */
export interface Page extends EventSource<PageEvents> {
  readonly kind: 'window' | 'view';
  readonly url: string;
  readonly mainFrame: Frame;
  readonly destroyed: boolean;
  /** CSS pixels to window pixels. */
  readonly zoom: number;
  /** Never throws: failures arrive as `load-failed`. */
  load: (url: string) => void;
  /** To the bridge script's `on`, in the order sent. Lost when the page has no bridge script. */
  send: (channel: string, payload: unknown) => void;
  /**
   * Handles the wish for a new window, in place of the handler before it. None ever opens.
   * `referrer` is "" when the page hides it.
   */
  onWindowOpen: (handler: (request: { url: string; referrer: string }) => void) => void;
  /**
   * Asks the user, in place of the handler before it, whether the page may go although its document has
   * something to lose, as that tells every browser by `beforeunload`. Without a handler it may.
   */
  onUnsaved: (mayLose: () => Promise<boolean>) => void;
  /** For whoever closes its window: whether the page has nothing to lose, or the user agrees. */
  mayUnload: () => Promise<boolean>;
  /**
   * Off, the page draws as if it were in sight and had the focus: for pictures of a window that never
   * shows. Its timers never slow down.
   */
  setThrottling: (on: boolean) => void;
  setMuted: (on: boolean) => void;
  /** What shows, as a JPEG of the page's size in CSS pixels. `quality` runs to 100. */
  capture: (quality: number) => Promise<Uint8Array>;
  /**
   * Whether the bridge has given the page this path, for a file that the user handed over. Page
   * scripts share the bridge script's world, so what they say of a path proves nothing.
   */
  hasReceivedPath: (path: string) => boolean;
}

/** A frame as it was at one moment. */
export interface Frame {
  readonly url: string;
  /** "null" when opaque; such an origin equals no other, not even itself. See `isSameOrigin`. */
  readonly origin: string;
  /** Null for a page's main frame. */
  readonly parent: Frame | null;
}

export interface PageEvents {
  /** A frame leaves for another document, or has moved within its own. */
  'navigate-start': { isMainFrame: boolean; sameDocument: boolean };
  /**
   * Before a frame goes to another document and before each redirect; `frame` is the one that goes.
   * Prevented, the page stays as it is. `load` doesn't ask, though its redirects do.
   */
  'will-navigate': Preventable & { url: string; isMainFrame: boolean; frame: Frame | null };
  /** The main frame shows another document, or the same one anew. */
  navigated: { url: string };
  'navigated-in-page': { url: string; isMainFrame: boolean };
  /** The main frame's document is there with all that it loads by itself. */
  'load-finished': void;
  'load-failed': LoadFailure;
  'renderer-gone': { reason: string; exitCode: number };
  unresponsive: void;
  responsive: void;
  /** The bridge script threw. */
  'bridge-error': Error;
  title: string;
  /** The user has pasted something into the main frame. No script can bring this about. */
  paste: void;
  console: ConsoleMessage;
}

export interface LoadFailure {
  /** The browser's own number. */
  code: number;
  text: string;
  url: string;
  isMainFrame: boolean;
}

/** The code of a load that something else replaced or stopped. No fault. */
export const LOAD_ABORTED = -3;

export interface ConsoleMessage {
  level: 'debug' | 'info' | 'warning' | 'error';
  message: string;
  sourceUrl?: string;
  /** Null when it is gone or a worker wrote the message. */
  frame: Frame | null;
}
