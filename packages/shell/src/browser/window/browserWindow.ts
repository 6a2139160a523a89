import { setTimeout as delay } from 'node:timers/promises';
import { createEmitter } from '../../emitter.ts';
import type { ClosableWindow } from '../../lifecycle.ts';
import type { Page } from '../../page.ts';
import type {
  AppWindow,
  FolderOptions,
  Question,
  View,
  WindowEvents,
  WindowOptions,
} from '../../window.ts';
import type { BrowserPage } from '../page-control/browserPage.ts';
import { createBrowserView } from './browserView.ts';
import type { NativeWindow } from './nativeWindow.ts';
import { pressKey } from '../page/pressKey.ts';
import { sourceOfCall } from '../page/source.ts';
import type { KeyPress, PageLook, PageReport, WatchOptions } from '../page/watchPage.ts';
import type { Connection, Session } from '../protocol.ts';
import { installWatch, readReports } from '../page-control/reports.ts';
import type { Point } from '../system/screen.ts';
import type { Targets } from '../engine/targets.ts';
import type { Platform } from '../system/platform.ts';
import type { Texts } from '../texts.ts';
import { createWindowControl } from './windowControl.ts';

/** The browser that runs now. After a crash the window gets the next one. */
export interface WindowBrowser {
  connection: Connection;
  targets: Targets;
  open: (options: WindowOptions) => Promise<NativeWindow>;
  /** Gives the way to take the window that has opened last, or opens now, off the screen and back, if any. */
  claimHiding: (opening?: Promise<unknown>) => Promise<SetHidden | null>;
}

type SetHidden = (isHidden: boolean) => void;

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
  pickFolder: Platform['pickFolder'];
  texts: Pick<Texts, 'ok' | 'cancel'>;
  onShortcut: (shortcut: string) => void;
  /** Called when the listeners of `closed` have heard of it. */
  onClosed: () => void;
}

export interface BrowserWindow extends ClosableWindow {
  readonly window: AppWindow;
  readonly partition: string;
  readonly canHide: boolean;
  /** The window as the browser has it now. */
  readonly native: NativeWindow | null;
  /** Opens the window in this browser. */
  open: (browser: WindowBrowser) => Promise<void>;
  /** It is closed, whoever closed it. */
  finish: () => void;
  /** The browser has gone, and the window with it. */
  lose: (exitCode: number) => void;
  reload: () => Promise<void>;
  /** Its middle on the screen. */
  centre: () => Promise<Point>;
}

/** A window that doesn't close counts as closed, so that nothing keeps the app from quitting. */
const CLOSE_TIMEOUT_MS = 5_000;

export function createBrowserWindow(options: BrowserWindowOptions): BrowserWindow {
  const events = createEmitter<WindowEvents>();
  const control = createWindowControl(events, options.window);
  const views: View[] = [];
  const mainPage = createPage('window', options.window.partition);
  // Off the screen, the window still counts as one in sight for some systems.
  events.on('hide', () => native?.setPageVisible(false));
  events.on('show', () => native?.setPageVisible(true));
  const closed = Promise.withResolvers<void>();
  let opened = Promise.withResolvers<NativeWindow>();
  let native: NativeWindow | null = null;
  let canHide = false;
  /** `taken`: a browser has it, or is about to. */
  let stage: 'unopened' | 'taken' | 'destroyed' = 'unopened';
  let closing: Promise<true> | null = null;

  function createPage(kind: 'window' | 'view', partition: string): BrowserPage {
    const page: BrowserPage = options.createPage(kind, partition, (report) =>
      onReport(page, report),
    );
    return page;
  }

  /** From the window's own document (null) or one of its pages. */
  function onReport(page: BrowserPage | null, report: PageReport): void {
    const isTop = page === null || (page === mainPage && native?.page.isTop);
    switch (report.type) {
      case 'shortcut':
        return options.onShortcut(report.shortcut);
      case 'key':
        // What the main page leaves itself is nobody's, and what a question leaves stays there.
        if (page && (page !== mainPage || report.isInFrame)) void pressInMainPage(report.key);
        return;
      case 'focus':
        return control.setFocused(page ?? control, report.on);
      case 'resize':
        if (isTop) control.onResize();
        return;
      case 'visible':
        if (isTop) control.onVisible(report.on);
        return;
      case 'paste':
        page?.emit('paste');
        return;
      case 'title':
        page?.emit('title', report.title);
        if (page === mainPage) native?.setTitle(report.title);
        return;
      case 'look':
        if (page === mainPage) native?.setLook(report.look);
    }
  }

  /** Its shortcuts also work from the sites in it and above it, and bring it the focus. */
  async function pressInMainPage(key: KeyPress): Promise<void> {
    const window = native;
    const pressed = await window?.page.session
      .send('Runtime.evaluate', {
        expression: sourceOfCall(pressKey, key),
        returnByValue: true,
        userGesture: true,
      })
      .catch(() => null);
    if (pressed?.result.value === true) window?.focusPage();
  }

  /** Whether its document may unload. Unless that only goes elsewhere, the window then closes. */
  function mayUnload({ page }: NativeWindow): boolean {
    // In plain mode the page's own way elsewhere unloads it, too.
    if (page.isTop && mainPage.navigation?.isLeaving) return true;
    if (closing) return true;
    void tryClose();
    return false;
  }

  async function open(next: WindowBrowser): Promise<void> {
    stage = 'taken';
    const opening = next.open(options.window);
    const early = control.isHidden ? hideEarly(next, opening) : null;
    const window = await opening;
    const { top } = window;
    native = window;
    opened.resolve(window);
    next.targets.onDestroyed(top.targetId, finish);
    const { background, width, height } = options.window;
    if (background !== undefined) window.setLook(firstLook(background));
    mainPage.attach(window.page);
    if (control.isHidden) window.setPageVisible(false);
    else window.focusPage();
    window.onResponding((targetId, isResponding) => {
      if (targetId !== mainPage.targetId) return;
      mainPage.emit(isResponding ? 'responsive' : 'unresponsive');
    });
    guardUnloading(top.session, () => mayUnload(window));
    if (!window.page.isTop) {
      await installWatch(top.session, options.watch);
      void readReports(top.session, top.targetId, (report) => onReport(null, report));
    }

    const { connection } = next;
    const { windowId } = await connection.send('Browser.getWindowForTarget', {
      targetId: top.targetId,
    });
    await connection.send('Browser.setContentsSize', { windowId, width, height });
    const setHidden = await (early ?? next.claimHiding());
    canHide = setHidden !== null;
    control.attach({ connection, windowId, session: top.session, setHidden });
  }

  /** The user has put the window away, and looks at something else by now. */
  async function hideEarly(next: WindowBrowser, opening: Promise<unknown>) {
    const setHidden = await next.claimHiding(opening);
    setHidden?.(true);
    return setHidden;
  }

  /** The window once a browser has it; nothing when it closes before. */
  function whenOpen(): Promise<NativeWindow | void> {
    return Promise.race([opened.promise, closed.promise]);
  }

  async function close(): Promise<true> {
    const window = stage === 'taken' && (await whenOpen());
    if (window) {
      const { top, page } = window;
      await mainPage.leave();
      page.connection.tell('Target.closeTarget', { targetId: top.targetId });
      await Promise.race([closed.promise, delay(CLOSE_TIMEOUT_MS, null, { ref: false })]);
    }
    finish();
    return true;
  }

  function tryClose(): Promise<boolean> {
    if (closing) return closing;
    if (stage === 'destroyed') return Promise.resolve(true);
    if (!events.ask('close', {})) return Promise.resolve(false);
    // A listener may have closed it for good meanwhile.
    closing ??= close();
    return closing;
  }

  function finish(): void {
    if (stage === 'destroyed') return;
    destroyViews();
    stage = 'destroyed';
    native = null;
    control.end();
    mainPage.destroy();
    options.forgetPage(mainPage);
    events.emit('closed');
    closed.resolve();
    options.onClosed();
  }

  function destroyViews(): void {
    // Each takes itself off the list.
    for (const view of views.slice()) view.destroy();
  }

  function addView(partition: string): View {
    assertOpen();
    if (!options.hasViews()) throw new Error('This browser shows no views.');
    const page = createPage('view', partition);
    const view = createBrowserView({
      partition,
      page,
      window: opened.promise,
      onDestroyed() {
        views.splice(views.indexOf(view), 1);
        control.setFocused(page, false);
        options.forgetPage(page);
      },
    });
    views.push(view);
    return view;
  }

  function assertOpen(): void {
    if (stage === 'destroyed') throw new Error('The window is closed.');
  }

  whenDrawn(mainPage.page, () => events.emit('ready-to-show'));

  const window: AppWindow = {
    ...control.commands,
    on: events.on,
    page: mainPage.page,
    views,
    get destroyed() {
      return stage === 'destroyed';
    },
    get state() {
      return control.state;
    },
    // The browser has a title bar of its own.
    hasInnerButtons: false,
    close: () => void tryClose(),
    addView: ({ partition }) => addView(partition),
    async ask({ signal, ...question }) {
      assertOpen();
      const opener = await whenOpen();
      if (signal?.aborted) return question.cancelButton;
      // The window, and the box in it, may close before there is an answer.
      return (
        opener?.ask(question, signal).catch(() => question.cancelButton) ?? question.cancelButton
      );
    },
    async pickFolder(folderOptions = {}) {
      assertOpen();
      const question = folderQuestion(folderOptions, options.texts);
      return options.pickFolder(folderOptions, async () => (await window.ask(question)) === 0);
    },
  };

  return {
    window,
    partition: options.window.partition,
    tryClose,
    open,
    finish,
    get canHide() {
      return canHide;
    },
    get native() {
      return native;
    },
    lose(exitCode) {
      stage = 'unopened';
      // Whoever still waits for the window gets the next one.
      const next = Promise.withResolvers<NativeWindow>();
      opened.resolve(next.promise);
      opened = next;
      native = null;
      control.detach();
      destroyViews();
      mainPage.detach();
      mainPage.emit('renderer-gone', { reason: 'killed', exitCode });
    },
    reload: mainPage.reload,
    centre: control.centre,
  };
}

/** Until the page has said how it looks. */
function firstLook(background: string): PageLook {
  // Meant for light systems, and dazzling on dark ones.
  return { background: `light-dark(${background}, Canvas)`, colorScheme: 'light dark' };
}

/** Has the host asked before the window's document unloads, as its close button would have it. */
function guardUnloading(session: Session, mayUnload: () => boolean): void {
  // The browser asks only for a document that the user has touched.
  const guard = () =>
    session.tell('Runtime.evaluate', {
      expression: `addEventListener('beforeunload', (event) => event.isTrusted && event.preventDefault())`,
      userGesture: true,
    });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    session.tell('Page.handleJavaScriptDialog', { accept: mayUnload() });
  });
  session.on('Page.loadEventFired', guard);
  guard();
}

/** Calls back once, when the page has something to show. */
function whenDrawn(page: Page, onDrawn: () => void): void {
  let isDrawn = false;
  function draw(): void {
    if (isDrawn) return;
    isDrawn = true;
    onDrawn();
  }
  page.on('load-finished', draw);
  // A window with an error in it is better than none.
  page.on('load-failed', ({ isMainFrame }) => isMainFrame && draw());
}

/** Explains what the folder is for, where the system's own box can't. */
function folderQuestion(
  { title = '', message, buttonLabel, cancelLabel }: FolderOptions,
  { ok, cancel }: BrowserWindowOptions['texts'],
): Question {
  const buttons = [buttonLabel ?? ok, cancelLabel ?? cancel];
  const texts = { message: title, detail: message, buttons };
  return { kind: 'question', ...texts, defaultButton: 0, cancelButton: 1 };
}
