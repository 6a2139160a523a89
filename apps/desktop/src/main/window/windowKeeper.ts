import type { AppWindow } from '@qd/shell/window.ts';
import { windowState } from '../handlers/window.ts';
import type { Emit } from '../ipc/ipc.ts';
import type { PendingOpens } from '../links/pendingOpens.ts';
import { trackRendererReady } from './renderer-ready.ts';

export interface WindowKeeperOptions {
  /** Opens a window that loads the interface and shows itself when that has drawn. */
  open: () => AppWindow;
  /** What it means now that the user closes the window. */
  closeMeans: () => 'close' | 'hide' | 'quit';
  quit: () => void;
  emit: Emit;
  pendingOpens: PendingOpens;
  /** The page is gone or starts anew, and nobody waits any more for what it began in the host. */
  onPageLeft: () => void;
}

export interface WindowKeeper {
  current: () => AppWindow | null;
  /** Whether the interface has loaded, so that it hears of events and can answer. */
  isPageReady: () => boolean;
  /** Brings the window up, or opens it, and has the page open what waits for it. */
  show: () => void;
  /** From now on nothing opens or shows. */
  end: () => void;
}

/** Looks after the one main window, from its opening to its closing and over again. */
export function createWindowKeeper(options: WindowKeeperOptions): WindowKeeper {
  const { emit, pendingOpens, onPageLeft } = options;
  let current: AppWindow | null = null;
  let isPageReady = false;
  let isEnded = false;
  let cancelHide: (() => void) | null = null;

  function show(): void {
    if (isEnded) return;
    if (!current) {
      open();
      return;
    }
    cancelHide?.();
    if (current.state.minimized) current.restore();
    current.show();
    current.focus();
    if (isPageReady) pendingOpens.tell(emit);
  }

  function open(): void {
    const window = options.open();
    current = window;
    followPage(window);

    for (const event of [
      'focus',
      'blur',
      'maximize',
      'unmaximize',
      'enter-full-screen',
      'leave-full-screen',
    ] as const) {
      window.on(event, () => emit('window:state', windowState(window)));
    }
    window.on('hide', () => {
      // The page goes on following its sessions, silently.
      for (const { page } of window.views) page.setMuted(true);
    });
    window.on('show', () => {
      for (const { page } of window.views) page.setMuted(false);
    });
    window.on('close', ({ prevent }) => {
      const meaning = options.closeMeans();
      if (meaning === 'close') return;
      prevent();
      if (meaning === 'hide') hide(window);
      else options.quit();
    });
    window.on('closed', () => {
      current = null;
      isPageReady = false;
      cancelHide = null;
      onPageLeft();
    });
  }

  function followPage({ page }: AppWindow): void {
    trackRendererReady(page, (isReady) => {
      isPageReady = isReady;
      if (isReady) pendingOpens.tell(emit);
    });
    // Not before: a page that only tries to leave, as for a download, still waits for its work.
    page.on('navigated', onPageLeft);
    page.on('renderer-gone', () => {
      const wasReady = isPageReady;
      isPageReady = false;
      onPageLeft();
      // A dead page can't be left by its user. One that dies while it loads would do so again.
      if (wasReady) page.load(page.url);
    });
  }

  /** Some systems leave an empty screen behind when a full-screen window hides. */
  function hide(window: AppWindow): void {
    if (!window.state.fullScreen) {
      window.hide();
      return;
    }
    if (cancelHide) return;
    const stopWaiting = window.on('leave-full-screen', () => {
      cancelHide?.();
      window.hide();
    });
    cancelHide = () => {
      stopWaiting();
      cancelHide = null;
    };
    window.setFullScreen(false);
  }

  return {
    current: () => current,
    isPageReady: () => isPageReady,
    show,
    end: () => {
      isEnded = true;
    },
  };
}
