import { readFileSync } from 'node:fs';
import { createEmitter, type Emitter } from '../emitter.ts';
import type { System, SystemEvents, Tray, TrayOptions } from '../system.ts';
import type { AppWindow } from '../window.ts';
import { createPageBase64 } from './page/base64.ts';
import { sourceOfCall } from './page/source.ts';
import { convertToJpeg, readClipboardImage } from './page/systemAccess.ts';
import type { Platform } from './system/platform.ts';
import { decodePng } from './system/png.ts';
import { captureDisplay, type Point } from './system/screen.ts';
import { createSecrets, systemKeyEntry } from './system/secrets.ts';

export interface BrowserSystemOptions {
  appId: string;
  /** Starts it at the first call. */
  platform: () => Promise<Platform>;
  /** Null until it has started. */
  startedPlatform: () => Platform | null;
  /** Runs a script in a document that only the runtime reaches. Rejects without a window. */
  evaluate: (expression: string) => Promise<unknown>;
  centreOf: (window: AppWindow) => Promise<Point | null>;
}

const WAKE_CHECK_MS = 5_000;
/** A timer this late means that the computer slept. */
const WAKE_GAP_MS = 15_000;

export function createBrowserSystem(options: BrowserSystemOptions): {
  system: System;
  emit: Emitter<SystemEvents>['emit'];
} {
  const { platform, startedPlatform, evaluate } = options;
  const events = createEmitter<SystemEvents>();

  let lastCheckMs = Date.now();
  setInterval(() => {
    const nowMs = Date.now();
    if (nowMs - lastCheckMs > WAKE_GAP_MS) events.emit('resume');
    lastCheckMs = nowMs;
  }, WAKE_CHECK_MS).unref();

  const system: System = {
    on: events.on,
    openExternal: async (url) => (await platform()).openExternal(url),
    openFile: async (file) => (await platform()).openFile(file),
    showFile: async (file) => (await platform()).showFile(file),
    async clipboardImage() {
      const base64 = await evaluate(sourceOfCall(readClipboardImage, createPageBase64));
      return typeof base64 === 'string' ? Buffer.from(base64, 'base64') : null;
    },
    async captureScreen(window) {
      const { captureScreen } = await platform();
      const picture = await captureScreen?.();
      if (picture !== undefined) return picture;
      return captureDisplay(window && (await options.centreOf(window)));
    },
    async toJpeg(png, quality) {
      const source = Buffer.from(png.buffer, png.byteOffset, png.byteLength).toString('base64');
      const base64 = await evaluate(sourceOfCall(convertToJpeg, source, quality, createPageBase64));
      return typeof base64 === 'string' ? Buffer.from(base64, 'base64') : null;
    },
    secrets: createSecrets(() => systemKeyEntry(options.appId)),
    notifications: {
      get supported() {
        return platform().then(
          ({ notifications }) => notifications.supported,
          () => false,
        );
      },
      create(note) {
        const started = startedPlatform();
        if (!started) throw new Error('The app is not ready.');
        return started.notifications.create(note);
      },
    },
    hasTrayArea: () =>
      platform().then(
        (started) => started.hasTrayArea(),
        () => false,
      ),
    createTray(tray) {
      // Told here and now, whatever the system does with the icon later.
      decodePng(readFileSync(tray.icon));
      return createLaterTray(platform(), tray);
    },
  };
  return { system, emit: events.emit };
}

/** A tray that its owner may change or remove before the system has taken it. */
function createLaterTray(platform: Promise<Platform>, options: TrayOptions): Tray {
  let { menu } = options;
  let tray: Tray | null = null;
  let isRemoved = false;
  platform
    .then(({ createTray }) => {
      if (!isRemoved) tray = createTray({ ...options, ...(menu && { menu }) });
    })
    // Without the system's help there is no tray, which `active` says.
    .catch(() => {});

  return {
    get active() {
      return tray?.active ?? false;
    },
    setMenu(items) {
      menu = items;
      tray?.setMenu(items);
    },
    remove() {
      isRemoved = true;
      tray?.remove();
    },
  };
}
