/*
 * Builds the desktop's platform ports on top of the bridge to the host. Calls whose answer matters
 * go through `invoke` and reject when the host fails; fire-and-forget ones go through `send`,
 * which logs the failure instead. Events arrive through `on`, some of them unwrapped to the single
 * value that listeners want. Previews and files have ports of their own, which share the same
 * bridge and sender.
 */
import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { Platform, PlatformCaps } from '@qd/core/platform/platform.ts';
import type { SessionLink, Subscribe } from '@qd/core/platform/ports.ts';
import type { PreviewSite } from '@qd/core/platform/previewPolicy.ts';
import { createFilesPort } from './filesPort.ts';
import { createHostSender, type Log } from './hostSender.ts';
import { createFramePort, createPreviewPort } from './previewPort.ts';

/**
 * The local execution program decides on the first three of them later, the window on
 * `canNativePreview`.
 */
export const DESKTOP_CAPS: PlatformCaps = {
  canSync: false,
  canRunLocal: false,
  canLocalFiles: true,
  isClient: true,
  canNativePreview: true,
  hasSystemTitlebar: true,
  canSystemNotify: true,
  canSelfUpdate: true,
  inAppLinks: true,
};

/**
 * Each option may be left out; `createDesktopPorts` then uses the browser's frames, the bridge's
 * own events and native preview views.
 */
export interface DesktopPortsOptions {
  /** Runs the callback at the next frame. */
  schedule?: (run: () => void) => void;
  /**
   * Gets the failures of requests sent through `send`; without it they go to `console.warn`.
   */
  log?: Log;
  /**
   * When given, this and `onOpenRoute` replace the direct subscriptions to the host's events.
   */
  onOpenSession?: Subscribe<SessionLink>;
  onOpenRoute?: Subscribe<string>;
  /** Decides which links open in the app. */
  embed?: PreviewSite;
  /** Whether the host can lay views of its own over the page. */
  previewViews?: boolean;
}

/**
 * `Required` makes these members certain to be there, even where `Platform` has them optional.
 */
export type DesktopPorts = Required<
  Pick<
    Platform,
    | 'onOpenSession'
    | 'onOpenRoute'
    | 'notify'
    | 'previewHost'
    | 'files'
    | 'window'
    | 'power'
    | 'updates'
    | 'system'
    | 'shortcuts'
  >
>;

/**
 * Upper end of the counts sent to the host: 100,000 goes out as 99,999.
 */
const BADGE_MAX = 99_999;

/** What the host does for the interface, in place of the browser. */
export function createDesktopPorts(
  bridge: DesktopBridge,
  options: DesktopPortsOptions = {},
): DesktopPorts {
  // The browser scheduler is created only when no `schedule` is given, so tests can do without
  // real frames.
  const { schedule = createBrowserScheduler().frame, log, embed, previewViews = true } = options;
  // Both are called detached from `bridge`, so an implementation of it must not rely on `this`.
  const { invoke, on } = bridge;
  // One sender for all ports, so that their failures end in the same log.
  const send = createHostSender(bridge, log);

  return {
    onOpenSession: options.onOpenSession ?? ((listener) => on('app:openSession', listener)),
    onOpenRoute:
      options.onOpenRoute ?? ((listener) => on('app:openRoute', ({ route }) => listener(route))),
    notify: {
      permission: () => invoke('notify:getPermission'),
      requestPermission: () => invoke('notify:requestPermission'),
      openSystemSettings: () => invoke('notify:openSettings'),
      show: (notification) => invoke('notify:show', notification),
      // `void` marks the promise as deliberately not awaited; `send` resolves to false on failure,
      // so no unhandled rejection arises.
      setBadge: (count) => void send('notify:setBadge', { count: badgeCount(count) }),
    },
    previewHost: previewViews
      ? createPreviewPort({ bridge, send, schedule, embed })
      : createFramePort(embed),
    files: createFilesPort(bridge, send),
    window: {
      minimize: () => void send('window:minimize'),
      toggleMaximize: () => void send('window:toggleMaximize'),
      close: () => void send('window:close'),
      setFullScreen: (isOn) => void send('window:setFullScreen', { on: isOn }),
      // Unlike the window commands above, this one has an answer, so a failure reaches the caller.
      getState: () => invoke('window:getState'),
      onStateChanged: (listener) => on('window:state', listener),
    },
    power: { onResume: (listener) => on('system:resume', listener) },
    updates: {
      check: () => invoke('updates:check'),
      status: () => invoke('updates:getStatus'),
      download: () => invoke('updates:download'),
      install: () => invoke('updates:install'),
      localTasks: () => invoke('updates:localTasks'),
      cancelInstall: () => invoke('updates:cancelInstall'),
      onStatus: (listener) => on('updates:status', listener),
    },
    system: {
      getPrefs: () => invoke('app:getSystemPrefs'),
      setPrefs: (prefs) => invoke('app:setSystemPrefs', prefs),
    },
    shortcuts: {
      setMenuAccelerators: (items) => void send('menu:setAccelerators', { items }),
      // The listener gets the bare command, not the payload around it.
      onMenuCommand: (listener) => on('menu:command', ({ command }) => listener(command)),
    },
  };
}

/** Saves an image on the clipboard as a file, and gives its path. */
export function saveImageFromClipboard(bridge: DesktopBridge): () => Promise<string | null> {
  return () => bridge.invoke('clipboard:saveImage');
}

function badgeCount(count: number): number {
  // The finite check comes first, so `Infinity` gives 0 and not the maximum, and `NaN` never
  // reaches the host. Otherwise 2.7 becomes 2 and -3 becomes 0.
  return Number.isFinite(count) ? Math.min(Math.max(0, Math.floor(count)), BADGE_MAX) : 0;
}
