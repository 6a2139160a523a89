import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { WindowOptions } from '../../window.ts';
import { type BrowserExit, type BrowserOptions, startBrowser } from './browserProcess.ts';
import type { WindowBrowser } from '../window/browserWindow.ts';
import { INSTALL_URL, type IsolatedApp, removeLauncher } from './isolatedApp.ts';
import { type IsolatedWindowOptions, openIsolatedWindow } from '../window/isolatedWindow.ts';
import type { NativeWindow } from '../window/nativeWindow.ts';
import { openPlainWindow } from '../window/plainWindow.ts';
import { type Connection, GoneError, ProtocolError } from '../protocol.ts';
import { createStorageCopy } from './storageCopy.ts';
import { connectX11 } from '../system/x11.ts';
import { watchTargets } from './targets.ts';

/**
 * How the browser shows the app. Isolated: in a page of the runtime's own, with views above the
 * interface. Plain: the interface alone, for browsers that refuse such a page. Each keeps the
 * interface's storage in a place of its own, so a profile stays with the one it began with.
 */
export type Mode = 'isolated' | 'plain';

export interface EngineOptions
  extends BrowserOptions, Pick<IsolatedWindowOptions, 'mayUse' | 'storageName' | 'texts'> {
  app: IsolatedApp;
  title: string;
  /** For a page of the runtime's own to open. A browser that takes longer shows the interface alone. */
  patienceMs?: number;
  /** Before the first page exists. */
  prepare: (connection: Connection) => Promise<unknown>;
}

export interface Engine extends WindowBrowser {
  readonly mode: Mode;
  readonly exited: Promise<BrowserExit>;
  close: () => Promise<void>;
}

/** Longer than a browser takes that can do it at all, unless the machine is overwhelmed. */
const PATIENCE_MS = 30_000;
/** It has done it before. In plain mode the user would miss what the interface has stored. */
const KNOWN_PAGE_PATIENCE_MS = 90_000;
/** A window that shows for so long is hardly seen. */
const WINDOW_CHECK_MS = 20;
/** The browser tells of an installed page within a few milliseconds. */
const KNOWN_PAGE_MS = 2_000;

/** A browser that runs and can open windows. */
export async function startEngine(options: EngineOptions): Promise<Engine> {
  const { app, profile } = options;
  const modeFile = path.join(profile, 'app-mode');
  const storageCopy = createStorageCopy(profile);
  const browser = await startBrowser(options);
  const { connection } = browser;
  const isOwnPage = (url: string) =>
    url.startsWith(app.manifestId) || url.startsWith('data:') || url.startsWith('devtools:');
  const closeTarget = (targetId: string): void => {
    connection.tell('Target.closeTarget', { targetId });
  };
  const connectingX11 = options.isHeadless ? null : connectX11();
  const claimed = new Set<number>();
  let hasHadWindow = false;
  const targets = await watchTargets(connection, ({ targetId, url }) => {
    // A shortcut or a menu of the browser's own has opened it.
    if (!isOwnPage(url)) closeTarget(targetId);
  });
  await options.prepare(connection);

  let knownMode = readMode(modeFile);
  let mode: Mode = knownMode ?? 'isolated';
  const patienceMs = knownMode ? KNOWN_PAGE_PATIENCE_MS : (options.patienceMs ?? PATIENCE_MS);
  // The first start of all installs the page while the host is still busy with its own start.
  let installed: Promise<void> = Promise.resolve();
  if (knownMode === null) installed = install().catch(unlessInstalled);
  installed.catch(() => {});

  async function install(): Promise<void> {
    const { manifestId } = app;
    await connection.send('PWA.install', { manifestId, installUrlOrBundleUrl: INSTALL_URL });
    removeLauncher(app);
  }

  /** A first start that was cut short has done it already, and no browser does it twice. */
  async function unlessInstalled(error: unknown): Promise<void> {
    const isKnown = await Promise.race([
      isInstalled(),
      delay(KNOWN_PAGE_MS, false, { ref: false }),
    ]);
    if (!isKnown) throw error;
  }

  async function isInstalled(): Promise<boolean> {
    try {
      await connection.send('PWA.getOsAppState', { manifestId: app.manifestId });
      return true;
    } catch (error) {
      if (error instanceof ProtocolError) return false;
      throw error;
    }
  }

  /**
   * The user can uninstall the page from the window's menu. Asked for it, the browser then answers
   * nothing more until it has shown some other page, or for half a minute.
   */
  async function installMissing(): Promise<void> {
    const answer = isInstalled();
    // Should the browser go meanwhile, the other commands tell.
    answer.catch(() => {});
    if (await Promise.race([answer, delay(KNOWN_PAGE_MS, false, { ref: false })])) return;
    const { targetId } = await connection.send('Target.createTarget', {
      url: 'data:,',
      newWindow: true,
      background: true,
    });
    if (!(await answer)) {
      await install();
      // Without a copy there is nothing to bring back.
      await storageCopy.restore().catch(() => {});
    }
    closeTarget(targetId);
  }

  /** For good: a page refused later may open next time, and it has all that the interface has stored. */
  function settleMode(): void {
    if (knownMode) return;
    knownMode = mode;
    try {
      writeFileSync(modeFile, mode);
    } catch {
      // The disk is full. The next start finds out anew.
    }
  }

  async function openIsolated(window: WindowOptions) {
    await installed;
    await installMissing();
    return openIsolatedWindow({
      connection,
      targets,
      manifestId: app.manifestId,
      partition: window.partition,
      texts: options.texts,
      storageName: options.storageName,
      mayUse: options.mayUse,
    });
  }

  async function open(window: WindowOptions): Promise<NativeWindow> {
    if (mode === 'isolated') {
      const opening = openIsolated(window);
      try {
        const opened = await withTimeout(opening, patienceMs);
        settleMode();
        return opened;
      } catch (error) {
        // Plain mode would fare no better, and the profile must stay as it is.
        if (error instanceof GoneError) throw error;
        mode = 'plain';
        if (error instanceof ProtocolError) settleMode();
        // Merely slow today, it may still come, and do better next time.
        else opening.then(({ top }) => closeTarget(top.targetId)).catch(() => {});
      }
    }
    return openPlainWindow({
      ...options,
      connection,
      targets,
      partition: window.partition,
      size: window,
    });
  }

  return {
    connection,
    targets,
    async claimHiding(opening) {
      let isOpening = opening !== undefined;
      const stop = (): void => void (isOpening = false);
      opening?.then(stop, stop);
      const x11 = await connectingX11;
      while (x11) {
        const isLastLook = !isOpening;
        const windows = await x11.windowsOf(browser.pid);
        const newest = windows.findLast((window) => !claimed.has(window));
        if (newest !== undefined) {
          claimed.add(newest);
          return (isHidden) => x11.setMapped(newest, !isHidden);
        }
        if (isLastLook) break;
        await delay(WINDOW_CHECK_MS);
      }
      return null;
    },
    exited: browser.exited,
    async close() {
      // While it installs the page or opens the first window, it doesn't hear that it is to close.
      const { signal } = await (hasHadWindow ? browser.close() : browser.kill());
      // Ended by force, it may have been clearing away after its uninstalled page without a note of it.
      if (mode !== 'isolated' || signal) return;
      // The copy from before stays when this one fails.
      await storageCopy.save().catch(() => {});
    },
    get mode() {
      return mode;
    },
    async open(window) {
      const opened = await open(window);
      hasHadWindow = true;
      return opened;
    },
  };
}

function readMode(file: string): Mode | null {
  try {
    const mode = readFileSync(file, 'utf8');
    return mode === 'isolated' || mode === 'plain' ? mode : null;
  } catch {
    return null;
  }
}

async function withTimeout<Result>(promise: Promise<Result>, ms: number): Promise<Result> {
  const late = delay(ms, null, { ref: false }).then(() => {
    throw new Error('The browser gave no answer.');
  });
  return Promise.race([promise, late]);
}
