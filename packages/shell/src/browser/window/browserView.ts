/*
 * Keeps what the host has asked of a view and passes it on to the native view once there is one.
 * `open` waits for the window, makes the view, and catches up on bounds and visibility set
 * meanwhile; later calls go straight through.
 */
import type { Bounds, View } from '../../window.ts';
import type { BrowserPage } from '../page-control/browserPage.ts';
import type { NativeView, NativeWindow } from './nativeWindow.ts';

export interface BrowserViewOptions {
  partition: string;
  page: BrowserPage;
  /** The window, once the browser has it. */
  window: Promise<NativeWindow>;
  onDestroyed: () => void;
}

/** A view that can be placed, shown and left again before the browser has made it. */
export function createBrowserView(options: BrowserViewOptions): View {
  const { page } = options;
  let native: NativeView | null = null;
  let bounds: Bounds | null = null;
  let isVisible = false;
  let isDestroyed = false;

  async function open(): Promise<void> {
    const window = await options.window;
    // Destroyed while waiting, the view would never be removed if it were made now.
    if (isDestroyed || !window.addView) return;
    native = window.addView(options.partition);
    if (bounds) native.setBounds(bounds);
    native.setVisible(isVisible);
    const target = await native.target;
    // The target may arrive after `destroy`, when the page has already ended.
    if (!isDestroyed) page.attach(target);
  }
  open().catch(() => page.emit('renderer-gone', { reason: 'launch-failed', exitCode: -1 }));

  return {
    page: page.page,
    setBounds(next) {
      bounds = next;
      native?.setBounds(next);
    },
    setVisible(on) {
      isVisible = on;
      native?.setVisible(on);
    },
    destroy() {
      // A second call must not report the end again.
      if (isDestroyed) return;
      isDestroyed = true;
      native?.remove();
      page.destroy();
      options.onDestroyed();
    },
  };
}
