import type { App } from './app.ts';
import type { Page, Frame } from './page.ts';
import type { Partition } from './partition.ts';
import type { System } from './system.ts';
import type { AppWindow, WindowOptions } from './window.ts';

/**
 * What the host needs of a desktop runtime. Another runtime takes the place of this one by one
 * more implementation of these types.
 *
 * Host code sees the packaged pages at `app://bundle` everywhere: in page and frame addresses,
 * origins, referrers and request headers. The runtime alone knows where the browser has them.
 */
export interface Shell {
  readonly app: App;
  readonly system: System;
  readonly features: ShellFeatures;
  /** The same object for the same name. "persist:" in front keeps its data; others live in memory. */
  partition: (name: string) => Partition;
  /** Returns at once: what is asked of the window and its page until they exist is done then. */
  openWindow: (options: WindowOptions) => AppWindow;
  /**
   * Answers what bridge scripts `invoke` on the channel. Calls arrive in the order sent. A failure
   * reaches the page as its message alone. Returns the removal of the handler.
   */
  handle: (channel: string, handler: CallHandler) => () => void;
}

/** What this system and browser allow. Read it when it matters: it settles with the first window. */
export interface ShellFeatures {
  /** Without it `addView` throws. */
  readonly previewViews: boolean;
  /** Without it `hide` minimises. */
  readonly hiddenWindows: boolean;
  /** macOS: the app has an icon in the dock, which brings a window back once the last has closed. */
  readonly dockIcon: boolean;
}

/** `args` is as long as the list that the script sent, so that no argument differs from null. */
export type CallHandler = (sender: CallSender, ...args: unknown[]) => unknown;

export interface CallSender {
  page: Page;
  /** The calling frame as it was at the call; null when it is gone. */
  frame: Frame | null;
}
