import { setTimeout as delay } from 'node:timers/promises';
import { createEmitter } from '../emitter.ts';
import type { ClosableWindow } from '../lifecycle.ts';
import type {
  AppWindow,
  Bounds,
  FolderOptions,
  View,
  WindowEvents,
  WindowOptions,
  WindowState,
} from '../window.ts';
import { HIDDEN_WINDOW, stateEvents } from '../windowState.ts';
import type { BrowserPage } from './browserPage.ts';
import type { NativeView, NativeWindow } from './nativeWindow.ts';
import type { PageReport, WatchOptions } from './page/watchPage.ts';
import type { Connection } from './protocol.ts';
import { installWatch, readReports } from './reports.ts';
import type { Targets } from './targets.ts';

/** The browser that runs now. After a crash the window gets the next one. */
export interface WindowBrowser {
  connection: Connection;
  targets: Targets;
  open: (options: WindowOptions) => Promise<NativeWindow>;
  /** Gives the way to take the newest window off the screen and back. Null: there is none. */
  claimHiding: () => Promise<((isHidden: boolean) => void) | null>;
}

export interface BrowserWindowOptions {
  window: WindowOptions;
  watch: WatchOptions;
  hasViews: () => boolean;
  createPage: (
    kind: 'window' | 'view',
    partition: string,
    onReport: (report: PageReport) => void,
  ) => BrowserPage;
  /** Called with each page that has ended. */
  forgetPage: (page: BrowserPage) => void;
  pickFolder: (options: FolderOptions) => Promise<string | null>;
  onShortcut: (shortcut: string) => void;
  /** Called when the listeners of `closed` have heard of it. */
  onClosed: () => void;
}

export interface BrowserWindow extends ClosableWindow {
  readonly window: AppWindow;
  /** Opens the window in this browser. */
  open: (browser: WindowBrowser) => Promise<void>;
  /** The browser has gone, and the window with it. */
  lose: (exitCode: number) => void;
  reload: () => void;
  readonly canHide: boolean;
  /** The window as the browser has it now. */
  readonly native: NativeWindow | null;
  /** Its middle on the screen. */
  place: () => Promise<{ x: number; y: number }>;
}

/** The window once the browser has it. */
interface Opened {
  browser: WindowBrowser;
  native: NativeWindow;
  windowId: number;
  /** See `WindowBrowser`. */
  setHidden: ((isHidden: boolean) => void) | null;
}

type NativeState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** Focus passes from one page of the window to the next: only then is it clear that none has it. */
const FOCUS_SETTLE_MS = 150;
/** Until then the user may still be dragging the border. */
const RESIZE_SETTLE_MS = 250;
/** A window that doesn't close counts as closed, so that nothing keeps the app from quitting. */
const CLOSE_TIMEOUT_MS = 5_000;

export function createBrowserWindow(options: BrowserWindowOptions): BrowserWindow {
  const events = createEmitter<WindowEvents>();
  const views: View[] = [];
  const mainPage = options.createPage('window', options.window.partition, (report) =>
    onPageReport(mainPage, report),
  );
  const focused = new Set<BrowserPage | 'top'>();
  const closed = Promise.withResolvers<void>();
  let opened = Promise.withResolvers<Opened>();
  let native: NativeWindow | null = null;
  let state = HIDDEN_WINDOW;
  let isDestroyed = false;
  let isReady = false;
  let isHidden = false;
  let canHide = false;
  let closing: Promise<true> | null = null;
  let lastCommand: Promise<unknown> = Promise.resolve();
  let resizeTimer: NodeJS.Timeout | undefined;

  function change(next: Partial<WindowState>): void {
    if (isDestroyed) return;
    const before = state;
    state = { ...state, ...next };
    for (const event of stateEvents(before, state)) events.emit(event);
  }

  /** Commands wait for the window and for each other. They fail only when it has gone. */
  function command(run: (opened: Opened) => Promise<unknown>): void {
    if (isDestroyed) return;
    lastCommand = lastCommand.then(async () => run(await opened.promise)).catch(() => {});
  }

  async function readState({ browser, windowId }: Opened): Promise<void> {
    const { bounds } = await browser.connection.send('Browser.getWindowBounds', { windowId });
    const isMinimized = bounds.windowState === 'minimized';
    change({
      minimized: isMinimized,
      // Minimised, it keeps what it will be again.
      maximized: isMinimized ? state.maximized : bounds.windowState === 'maximized',
      fullScreen: isMinimized ? state.fullScreen : bounds.windowState === 'fullscreen',
    });
  }

  async function setNativeState(to: Opened, windowState: NativeState): Promise<void> {
    const { connection } = to.browser;
    const { windowId } = to;
    const { bounds } = await connection.send('Browser.getWindowBounds', { windowId });
    if (bounds.windowState === windowState) return;
    // The browser knows no way from one special state to another.
    if (bounds.windowState !== 'normal' && windowState !== 'normal') {
      await connection.send('Browser.setWindowBounds', {
        windowId,
        bounds: { windowState: 'normal' },
      });
    }
    await connection.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    await readState(to);
  }

  function setFocused(where: BrowserPage | 'top', on: boolean): void {
    if (on) {
      focused.add(where);
      // A page that runs on in a hidden window takes itself for focused.
      if (state.visible) change({ focused: true });
      return;
    }
    focused.delete(where);
    setTimeout(() => {
      if (focused.size === 0) change({ focused: false });
    }, FOCUS_SETTLE_MS).unref();
  }

  function onPageReport(page: BrowserPage, report: PageReport): void {
    switch (report.type) {
      case 'title':
        page.emit('title', report.title);
        if (page === mainPage) native?.setTitle(report.title);
        return;
      case 'look':
        if (page === mainPage) native?.setLook(report.look);
        return;
      case 'focus':
        return setFocused(page, report.on);
      case 'shortcut':
        return options.onShortcut(report.shortcut);
      case 'resize':
      case 'visible':
        if (native?.page.isTop && page === mainPage) onTopReport(report);
    }
  }

  function onTopReport(report: PageReport): void {
    switch (report.type) {
      case 'focus':
        return setFocused('top', report.on);
      case 'shortcut':
        return options.onShortcut(report.shortcut);
      case 'visible':
        // Brought back by its entry in the task bar.
        if (report.on && isHidden) window.show();
        return command(readState);
      case 'resize':
        clearTimeout(resizeTimer);
        resizeTimer = setTimeout(() => command(keepLeastSize), RESIZE_SETTLE_MS).unref();
        return command(readState);
      case 'title':
      case 'look':
    }
  }

  /** The window system isn't told of a least size, so a smaller window is put back to it. */
  async function keepLeastSize({ browser, native: { top }, windowId }: Opened): Promise<void> {
    const { minWidth = 0, minHeight = 0 } = options.window;
    if (state.minimized || state.maximized || state.fullScreen) return;
    const { cssLayoutViewport } = await top.session.send('Page.getLayoutMetrics');
    const width = Math.max(minWidth, cssLayoutViewport.clientWidth);
    const height = Math.max(minHeight, cssLayoutViewport.clientHeight);
    if (width > cssLayoutViewport.clientWidth || height > cssLayoutViewport.clientHeight) {
      await browser.connection.send('Browser.setContentsSize', { windowId, width, height });
    }
  }

  /** Lets the host decide whether the window's close button closes it. */
  function guardClosing({ top }: NativeWindow): void {
    const { session } = top;
    // The browser asks only for a document that the user has touched.
    const guard = () =>
      session
        .send('Runtime.evaluate', {
          expression: `addEventListener('beforeunload', (event) => event.preventDefault())`,
          userGesture: true,
        })
        .catch(() => {});
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const accept = mainPage.isNavigating || closing !== null || events.ask('close', {});
      if (accept && !mainPage.isNavigating) closing ??= closed.promise.then(() => true);
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
    session.on('Page.loadEventFired', () => void guard());
    void guard();
  }

  async function open(browser: WindowBrowser): Promise<void> {
    const window = await browser.open(options.window);
    native = window;
    const { background } = options.window;
    if (background !== undefined) window.setLook({ background, colorScheme: 'light' });
    mainPage.attach(window.page);
    window.focusPage();
    window.onResponding((targetId, isResponding) => {
      if (targetId === mainPage.targetId)
        mainPage.emit(isResponding ? 'responsive' : 'unresponsive');
    });
    const { top } = window;
    browser.targets.onDestroyed(top.targetId, finish);
    guardClosing(window);
    if (!window.page.isTop) {
      await installWatch(top.session, options.watch);
      void readReports(top.session, top.targetId, onTopReport);
    }

    const { width, height } = options.window;
    const { windowId } = await browser.connection.send('Browser.getWindowForTarget', {
      targetId: top.targetId,
    });
    await browser.connection.send('Browser.setContentsSize', { windowId, width, height });
    const setHidden = await browser.claimHiding();
    canHide = setHidden !== null;
    opened.resolve({ browser, native: window, windowId, setHidden });
  }

  async function close(): Promise<true> {
    const { browser, native: window } = await opened.promise;
    const { targetId } = window.top;
    browser.connection.send('Target.closeTarget', { targetId }).catch(() => {});
    await Promise.race([closed.promise, delay(CLOSE_TIMEOUT_MS, null, { ref: false })]);
    finish();
    return true;
  }

  function tryClose(): Promise<boolean> {
    if (closing) return closing;
    if (isDestroyed) return Promise.resolve(true);
    if (!events.ask('close', {})) return Promise.resolve(false);
    // A listener may have closed it for good meanwhile.
    closing ??= close();
    return closing;
  }

  function finish(): void {
    if (isDestroyed) return;
    for (const view of [...views]) view.destroy();
    isDestroyed = true;
    native = null;
    state = HIDDEN_WINDOW;
    clearTimeout(resizeTimer);
    mainPage.destroy();
    options.forgetPage(mainPage);
    events.emit('closed');
    closed.resolve();
    options.onClosed();
  }

  function addView(partition: string): View {
    if (isDestroyed) throw new Error('The window is closed.');
    if (!options.hasViews()) throw new Error('This browser shows no views.');
    const page = options.createPage('view', partition, (report) => onPageReport(page, report));
    let nativeView: NativeView | null = null;
    let bounds: Bounds | null = null;
    let isVisible = false;
    let isGone = false;

    opened.promise
      .then(async ({ native: window }) => {
        if (isGone || !window.addView) return;
        nativeView = window.addView(partition);
        if (bounds) nativeView.setBounds(bounds);
        nativeView.setVisible(isVisible);
        const target = await nativeView.target;
        if (!isGone) page.attach(target);
      })
      .catch(() => page.emit('renderer-gone', { reason: 'launch-failed', exitCode: -1 }));

    const view: View = {
      page: page.page,
      setBounds(next) {
        bounds = next;
        nativeView?.setBounds(next);
      },
      setVisible(on) {
        isVisible = on;
        nativeView?.setVisible(on);
      },
      destroy() {
        if (isGone) return;
        isGone = true;
        views.splice(views.indexOf(view), 1);
        focused.delete(page);
        nativeView?.remove();
        page.destroy();
        options.forgetPage(page);
      },
    };
    views.push(view);
    return view;
  }

  function becomeReady(): void {
    if (isReady) return;
    isReady = true;
    events.emit('ready-to-show');
  }
  mainPage.page.on('load-finished', becomeReady);
  // A window with an error in it is better than none.
  mainPage.page.on('load-failed', ({ isMainFrame }) => isMainFrame && becomeReady());

  const window: AppWindow = {
    on: events.on,
    page: mainPage.page,
    views,
    get destroyed() {
      return isDestroyed;
    },
    get state() {
      return state;
    },
    show: () =>
      command(async (to) => {
        if (isHidden) {
          isHidden = false;
          if (to.setHidden) to.setHidden(false);
          else await setNativeState(to, 'normal');
        }
        change({ visible: true, focused: focused.size > 0 });
      }),
    hide: () =>
      command(async (to) => {
        isHidden = true;
        if (to.setHidden) to.setHidden(true);
        else await setNativeState(to, 'minimized');
        change({ visible: false, focused: false });
      }),
    focus: () => command(({ native: { top } }) => top.session.send('Page.bringToFront')),
    minimize: () => command((to) => setNativeState(to, 'minimized')),
    restore: () =>
      command(async (to) => {
        if (state.minimized) await setNativeState(to, 'normal');
      }),
    maximize: () => command((to) => setNativeState(to, 'maximized')),
    unmaximize: () =>
      command(async (to) => {
        if (state.maximized) await setNativeState(to, 'normal');
      }),
    setFullScreen: (on) =>
      command(async (to) => {
        if (on !== state.fullScreen) await setNativeState(to, on ? 'fullscreen' : 'normal');
      }),
    close: () => void tryClose(),
    addView: ({ partition }) => addView(partition),
    async ask(question) {
      if (isDestroyed) throw new Error('The window is closed.');
      const { native: opener } = await opened.promise;
      // The window, and the box in it, may close before there is an answer.
      return opener.ask(question).catch(() => question.cancelButton);
    },
    async pickFolder(folderOptions = {}) {
      if (isDestroyed) throw new Error('The window is closed.');
      return options.pickFolder(folderOptions);
    },
  };

  return {
    window,
    tryClose,
    open,
    lose(exitCode) {
      opened = Promise.withResolvers();
      native = null;
      focused.clear();
      for (const view of [...views]) view.destroy();
      mainPage.detach();
      mainPage.emit('renderer-gone', { reason: 'killed', exitCode });
    },
    reload: mainPage.reload,
    get canHide() {
      return canHide;
    },
    get native() {
      return native;
    },
    async place() {
      const { browser, windowId } = await opened.promise;
      const { bounds } = await browser.connection.send('Browser.getWindowBounds', { windowId });
      const { left = 0, top = 0, width = 0, height = 0 } = bounds;
      return { x: Math.round(left + width / 2), y: Math.round(top + height / 2) };
    },
  };
}
