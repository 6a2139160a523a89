import type { App, AppEvents, AppPaths } from '../app.ts';
import { createCalls } from '../calls.ts';
import { createEmitter, type Emitter } from '../emitter.ts';
import { createLifecycle } from '../lifecycle.ts';
import type { MenuItem } from '../menu.ts';
import type { Partition } from '../partition.ts';
import type { Shell, ShellFeatures } from '../shell.ts';
import { createFakePage } from './fakePage.ts';
import { createFakePartition, type FakePartition } from './fakePartition.ts';
import { createFakeSystem, type FakeSystem } from './fakeSystem.ts';
import { createFakeWindow, type FakeWindow } from './fakeWindow.ts';

export interface FakeShellOptions {
  packaged?: boolean;
  version?: string;
  paths?: Partial<AppPaths>;
  languages?: string[];
  country?: string;
  /** Another process holds the user data folder. */
  isLocked?: boolean;
  features?: Partial<ShellFeatures>;
  /** Answers `fetch` of every partition. Without it there is no network. */
  fetch?: Partition['fetch'];
}

export interface FakeShell extends Shell {
  readonly app: FakeApp;
  readonly system: FakeSystem;
  readonly features: { -readonly [Feature in keyof ShellFeatures]: boolean };
  partition: (name: string) => FakePartition;
  openWindow: (options: Parameters<Shell['openWindow']>[0]) => FakeWindow;
  /** Those not yet closed, in the order opened. */
  readonly windows: readonly FakeWindow[];
  /** What was asked of the runtime, in order, as in "window.show" or "exit 0". */
  readonly calls: readonly string[];
}

export interface FakeApp extends App {
  /** Plays what comes from outside: `second-instance`, `activate`, `child-gone`. */
  readonly emit: Emitter<AppEvents>['emit'];
  readonly ask: Emitter<AppEvents>['ask'];
  readonly exitCode: number | null;
  readonly badge: number;
  readonly menu: readonly MenuItem[];
}

/**
 * The runtime without a browser, for tests of the host. It keeps the order and timing of the real
 * one: what the system has to do happens in a later turn, pages load when the test says so, and
 * boxes stay open until it answers them.
 */
export function createFakeShell(options: FakeShellOptions = {}): FakeShell {
  const calls: string[] = [];
  const record = (call: string): void => void calls.push(call);
  const events = createEmitter<AppEvents>();
  const hostCalls = createCalls();
  const windows: FakeWindow[] = [];
  const partitions = new Map<string, FakePartition>();
  const features = {
    previewViews: true,
    hiddenWindows: true,
    dockIcon: true,
    ...options.features,
  };
  const fetch: Partition['fetch'] =
    options.fetch ?? (() => Promise.reject(new TypeError('fetch failed')));

  let ready: Promise<void> | null = null;
  let isReady = false;
  let exitCode: number | null = null;
  let badge = 0;
  let menu: readonly MenuItem[] = [];

  function exit(code: number): void {
    if (exitCode !== null) return;
    exitCode = code;
    events.end();
    record(`exit ${code}`);
  }

  const lifecycle = createLifecycle({ events, exit });

  const app: FakeApp = {
    on: events.on,
    emit: events.emit,
    ask: events.ask,
    packaged: options.packaged ?? false,
    version: options.version ?? '1.0.0',
    name: 'Tolvenar Cloud',
    paths: {
      userData: '/home/user/.config/tolvenar-cloud',
      appData: '/home/user/.config',
      temp: '/tmp',
      home: '/home/user',
      exe: '/opt/tolvenar-cloud/tolvenar-cloud',
      resources: '/opt/tolvenar-cloud/resources',
      ...options.paths,
    },
    get exitCode() {
      return exitCode;
    },
    get badge() {
      return badge;
    },
    get menu() {
      return menu;
    },
    locale: () => options.languages?.[0] ?? '',
    countryCode: () => options.country ?? '',
    preferredLanguages: () => options.languages ?? [],
    lock: () => !options.isLocked,
    whenReady() {
      ready ??= Promise.resolve().then(() => {
        isReady = true;
      });
      return ready;
    },
    isReady: () => isReady,
    quit() {
      record('quit');
      lifecycle.quit();
    },
    exit,
    fail(error) {
      record(`fail ${String(error)}`);
      exit(1);
    },
    registerScheme: async (scheme) => record(`registerScheme ${scheme}`),
    setBadge: (count) => {
      badge = count;
    },
    setDockIcon: (file) => record(`setDockIcon ${file}`),
    setMenu: (items) => {
      menu = items;
    },
  };

  function createPage(kind: 'window' | 'view') {
    const created = createFakePage({
      kind,
      record,
      call: (page, frame, channel, args) => hostCalls.call({ page, frame }, channel, args),
    });
    events.emit('page-created', created.page);
    return created;
  }

  return {
    app,
    system: createFakeSystem(record),
    features,
    windows,
    calls,
    handle: hostCalls.handle,
    partition(name) {
      const partition = partitions.get(name) ?? createFakePartition(name, fetch, record);
      partitions.set(name, partition);
      return partition;
    },
    openWindow(windowOptions) {
      if (!isReady) throw new Error('The app is not ready.');
      record('openWindow');
      const { window, tryClose } = createFakeWindow({
        window: windowOptions,
        hasViews: () => features.previewViews,
        record,
        createPage,
        onClosed() {
          windows.splice(windows.indexOf(window), 1);
          lifecycle.windowClosed(closable);
        },
      });
      const closable = { tryClose };
      windows.push(window);
      lifecycle.windowOpened(closable);
      return window;
    },
  };
}
