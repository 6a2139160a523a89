import type { AppEvents } from './app.ts';
import type { Emitter } from './emitter.ts';

/** What quitting needs of a window. */
export interface ClosableWindow {
  /** Asks `close`, then closes. False: refused. */
  tryClose: () => Promise<boolean>;
}

export interface Lifecycle {
  quit: () => void;
  windowOpened: (window: ClosableWindow) => void;
  /** Call it when the window's `closed` has been told. */
  windowClosed: (window: ClosableWindow) => void;
}

export interface LifecycleOptions {
  events: Emitter<AppEvents>;
  exit: (code: number) => void;
}

/** The order in which the app quits and hears of its last window: see `App`. */
export function createLifecycle({ events, exit }: LifecycleOptions): Lifecycle {
  const windows = new Set<ClosableWindow>();
  let isQuitting = false;

  async function quit(): Promise<void> {
    if (isQuitting) return;
    const mayQuit = events.ask('before-quit', {});
    // A listener may have held this attempt and begun one of its own at once.
    if (!mayQuit || isQuitting) return;

    isQuitting = true;
    // oxlint-disable-next-line unicorn/no-useless-spread -- the list changes while it is walked
    for (const window of [...windows]) {
      if (!(await window.tryClose())) {
        isQuitting = false;
        return;
      }
    }
    isQuitting = false;
    if (events.ask('will-quit', {})) exit(0);
  }

  return {
    quit: () => void quit(),
    windowOpened: (window) => windows.add(window),
    windowClosed(window) {
      if (windows.delete(window) && windows.size === 0 && !isQuitting) events.emit('all-closed');
    },
  };
}
