import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import type { App, AppEvents, AppPaths } from '../app.ts';
import { createCalls } from '../calls.ts';
import { createEmitter } from '../emitter.ts';
import { createLifecycle } from '../lifecycle.ts';
import type { MenuItem } from '../menu.ts';
import type { Shell } from '../shell.ts';
import { appDataFolder, createAppPlace } from './appPlace.ts';
import { createBrowserHost } from './browser.ts';
import { createBrowserSystem } from './browserSystem.ts';
import { findEngine } from './engine/findBrowser.ts';
import { handOverArguments, lockFolder, publishNote } from './engine/instance.ts';
import { isolatedApp } from './engine/isolatedApp.ts';
import { checkWritable, explainFailure } from './failure.ts';
import { countryCode, preferredLanguages } from './locale.ts';
import type { Connection } from './protocol.ts';
import { startPlatform } from './system/startPlatform.ts';
import { fill, textsIn } from './texts.ts';

export interface BrowserShellOptions {
  /** Names the program for good, as in "example.tolvenar.cloud": its storage hangs on it. */
  appId: string;
  name: string;
  version: string;
  packaged: boolean;
  /** PNG file of 144 by 144 pixels. */
  icon: string;
  /** Shows nothing on the screen, for tests. */
  isHeadless?: boolean;
  /** How long its window may take to open with views above the page. */
  patienceMs?: number;
  /** The folder of what comes with the app. */
  resources?: string;
  /** What starts this app anew, for links. By default, what has started it. */
  command?: readonly string[];
  /** Lends tests the browser's control, by which they type and click. */
  onConnection?: (connection: Connection) => void;
}

/** The desktop runtime over an installed browser. One a process. */
export function createBrowserShell(options: BrowserShellOptions): Shell {
  const { appId, version, packaged, icon } = options;
  const events = createEmitter<AppEvents>();
  const calls = createCalls();
  const installed = isolatedApp(appId);
  const languages = preferredLanguages();
  const texts = textsIn(languages[0] ?? '');
  const place = createAppPlace(options.name);
  let hasLock = false;
  /** What is still to be told before the process ends. */
  let lastWords: Promise<void> = Promise.resolve();
  let ready: Promise<void> | null = null;
  let isReady = false;
  let isEnding = false;
  let isExiting = false;
  let menu: readonly MenuItem[] = [];
  const platform = startOnce(() =>
    startPlatform({
      appId,
      icon,
      name: () => place.name,
      command: options.command ?? [process.execPath, ...process.argv.slice(1, 2)],
      windowClass: installed.windowClass,
      evaluate: (expression) => browser.evaluate(expression, false),
    }),
  );

  /** Another start from here on can't be answered any more. It waits, and then opens the app anew. */
  function announceEnd(): void {
    isEnding = true;
    if (!hasLock) return;
    try {
      publishNote(place.userData, { url: null });
    } catch {
      // The disk is full, or the app has just been removed. It ends all the same.
    }
  }

  function exit(code: number): void {
    if (isExiting) return;
    isExiting = true;
    process.exitCode ??= code;
    events.end();
    announceEnd();
    const done = () => process.exit();
    Promise.all([browser.close(), lastWords]).then(done, done);
  }

  function fail(error: unknown): void {
    if (isExiting) return;
    lastWords = tellFailure(error);
    exit(1);
  }

  /** In a box of the system's, since the app has no window for it, and to whoever has started it. */
  async function tellFailure(error: unknown): Promise<void> {
    // What started the app ends it by this signal when no window comes. A box may wait for its reader.
    process.on('SIGALRM', () => {});
    const { name, userData } = place;
    const { text, exitCode } = explainFailure(error, { name, userData, texts });
    process.exitCode = exitCode;
    console.error(text);
    // There may be no such box.
    await platform
      .get()
      .then(({ showError }) => showError(name, text))
      .catch(() => {});
  }

  events.on('will-quit', announceEnd);
  const lifecycle = createLifecycle({ events, exit });
  const browser = createBrowserHost({
    app: installed,
    icon: readFileSync(icon),
    isHeadless: options.isHeadless ?? false,
    patienceMs: options.patienceMs,
    texts,
    menu: () => menu,
    pickFolder: async (...args) => (await platform.get()).pickFolder(...args),
    call: calls.call,
    onArguments: (argv) => events.emit('second-instance', argv),
    onPageCreated: (page) => events.emit('page-created', page),
    onWindowOpened: lifecycle.windowOpened,
    onWindowClosed: lifecycle.windowClosed,
    // Whoever needs it later hears of a failure.
    onStarting: () => void platform.get().catch(() => {}),
    onConnection: options.onConnection ?? (() => {}),
    onQuit: lifecycle.quit,
    onUnlock: () => emitSystem('unlock'),
    onDownloaded: (file) => void announceDownload(file),
    onChildGone: (child) => events.emit('child-gone', child),
    onFailure: fail,
  });
  const { system, emit: emitSystem } = createBrowserSystem({
    appId,
    platform: platform.get,
    startedPlatform: platform.started,
    evaluate: (expression) => browser.evaluate(expression, true),
    centreOf: browser.centreOf,
  });

  /** The window says nothing of what it has saved. */
  async function announceDownload(file: string): Promise<void> {
    if (!(await system.notifications.supported)) return;
    const title = fill(texts.downloaded, { name: path.basename(file) });
    const note = system.notifications.create({ title, silent: true });
    note.on('click', () => void system.showFile(file));
    note.show();
  }

  async function start(): Promise<void> {
    const { name, userData } = place;
    // The browser would try for long, and then show an interface that has forgotten all.
    checkWritable(userData);
    const profile = path.join(userData, 'browser');
    const argumentsUrl = await browser.start({ program: findEngine(), profile, name });
    if (hasLock && !isEnding) publishNote(userData, { url: argumentsUrl });
    isReady = true;
  }

  surviveErrors((error) => {
    // Nothing is under way yet: the host's own start has failed.
    if (!ready) fail(error);
  });
  quitOnSignals(lifecycle.quit, () => exit(0));

  const paths: AppPaths = {
    get userData() {
      return place.userData;
    },
    set userData(folder) {
      place.userData = folder;
    },
    appData: appDataFolder(),
    temp: tmpdir(),
    home: homedir(),
    exe: process.execPath,
    resources: options.resources ?? path.dirname(process.execPath),
  };

  const app: App = {
    on: events.on,
    packaged,
    version,
    paths,
    get name() {
      return place.name;
    },
    set name(next) {
      place.name = next;
    },
    locale: () => languages[0] ?? '',
    countryCode,
    preferredLanguages: () => [...languages],
    lock() {
      place.fix();
      hasLock = lockFolder(place.userData);
      if (!hasLock) {
        lastWords = handOverArguments(place.userData, process.argv).catch(tellFailure);
      }
      return hasLock;
    },
    whenReady() {
      place.fix();
      if (!ready) {
        ready = start();
        ready.catch(fail);
      }
      return ready;
    },
    isReady: () => isReady,
    quit: lifecycle.quit,
    exit,
    fail,
    registerScheme: async (scheme) => (await platform.get()).registerScheme(scheme),
    setBadge(count) {
      if (process.platform === 'darwin') {
        browser.setDockTile({ badgeLabel: count === 0 ? '' : String(count) });
      } else {
        // Not every system has a place for it.
        browser.evaluate(`navigator.setAppBadge?.(${count})`, false).catch(() => {});
      }
    },
    setDockIcon: (file) => browser.setDockTile({ image: readFileSync(file, 'base64') }),
    setMenu: (items) => {
      menu = items;
    },
  };

  return {
    app,
    system,
    features: browser.features,
    partition: browser.partition,
    openWindow: browser.openWindow,
    handle: calls.handle,
  };
}

/** An error that nothing caught must not take the whole app along. Whoever watches for it hears of it. */
function surviveErrors(onError: (error: Error) => void): void {
  process.on('uncaughtException', (error) => {
    if (process.listenerCount('uncaughtExceptionMonitor') === 0) console.error(error);
    onError(error);
  });
}

function quitOnSignals(quit: () => void, exit: () => void): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      quit();
      // Sent again, it allows no refusal. A system that ends the user's session sends two at once.
      process.on(signal, exit);
    });
  }
}

/** Starts something with its first use. */
function startOnce<Result>(start: () => Promise<Result>) {
  let starting: Promise<Result> | null = null;
  let result: Result | null = null;
  return {
    get: () => (starting ??= start().then((started) => (result = started))),
    /** Null until then. */
    started: () => result,
  };
}
