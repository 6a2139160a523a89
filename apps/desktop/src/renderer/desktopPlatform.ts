/*
 * Builds the platform object that the interface works with. A browser platform is defined first,
 * with a few host calls and capabilities; the language sync then starts on its storage, and the
 * desktop's members are written over it. Most of these members pass their work to the host through
 * the bridge or to the helper port, which is one object shared by capabilities, local runs, sync
 * and import.
 */
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { AppInfo, HelperStatus } from '@qd/core/ipc/records.ts';
import type { HostTokenSource } from '@qd/core/platform/auth.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import type { ConnectorOAuthPort, RegisteredDevice } from '@qd/core/platform/ports.ts';
import { PAGE_ORIGIN } from '@qd/shell/origin.ts';
import { definePlatform } from '@qd/web-user';
import { PREVIEW_BASE_DOMAIN } from './config.ts';
import { createDesktopPorts, DESKTOP_CAPS, saveImageFromClipboard } from './ports/desktop-ports.ts';
import { createHelperPort, helperCaps, helperCapsFor } from './ports/helperPort.ts';
import { createHostSender } from './ports/hostSender.ts';
import { createLangSync, type LangSync } from './ports/langSync.ts';
import { createLocalImport } from './local-run/localImport.ts';
import type { LocalRunTestHooks } from './local-run/localRunTestHooks.ts';
import { createLocalRun } from './local-run/localRun.ts';
import type { OpenSessionRelay } from './ports/relays.ts';
import { createSyncPort } from './ports/syncPort.ts';

declare global {
  interface Window {
    /** Only on the page that screenshot scripts bring along. */
    __qdMockDesktop?: LocalRunTestHooks;
  }
}

export interface DesktopPlatformOptions {
  bridge: DesktopBridge;
  info: AppInfo;
  /** Of the service's site that this run uses. */
  siteApiBase: string;
  /**
   * The state to start from: it sets the first capabilities and is handed to helperCaps along with
   * the port for later changes.
   */
  helperStatus: HelperStatus;
  deviceId: () => string;
  token: HostTokenSource;
  openSessionRelay: OpenSessionRelay;
  connectorOAuth: ConnectorOAuthPort;
  registeredDevice: RegisteredDevice;
}

/**
 * The platform of the desktop app: a browser's, with the host in place of whatever it does better.
 * Also tells the host the interface's language.
 */
export async function createDesktopPlatform(
  options: DesktopPlatformOptions,
): Promise<{ platform: Platform; langSync: LangSync }> {
  const { bridge, info, siteApiBase, helperStatus, deviceId, token } = options;
  const { openSessionRelay, connectorOAuth, registeredDevice } = options;
  const send = createHostSender(bridge);
  const helper = createHelperPort(bridge);

  // In caps the later entries win: the helper's capabilities override the fixed desktop ones, and
  // canNativePreview overrides both. It is on unless the host says false, so an undefined
  // previewViews counts as on.
  const platform = definePlatform({
    // The result is dropped, so the caller isn't told whether the link opened. confirm, in
    // contrast, returns the host's answer.
    openExternal: (url) => void send('shell:openExternal', { url }),
    confirm: (message) => bridge.invoke('dialog:confirm', { message }),
    deviceId,
    token,
    caps: {
      ...DESKTOP_CAPS,
      ...helperCapsFor(helperStatus),
      canNativePreview: info.previewViews !== false,
    },
    onCapabilitiesChanged: helperCaps(helper, helperStatus),
    signOut: () => bridge.invoke('auth:signOut'),
  });
  // The platform follows changes only while somebody listens. The interface comes and goes.
  platform.onCapabilitiesChanged(() => undefined);

  const langSync = createLangSync(bridge, info.languages);
  // Must come before the members are built: it works on the browser's storage, which is wrapped
  // only afterwards, and the import below is given langSync.current.
  await langSync.start(platform.storage);

  // Hooks for local runs are handed out only when the page comes from another origin than the
  // packaged one. On the packaged page createLocalRun gets undefined, and nothing here sets the
  // window's global.
  const isPackagedPage = window.location.origin === PAGE_ORIGIN;
  const testHooks = (hooks: LocalRunTestHooks) => {
    window.__qdMockDesktop = hooks;
  };
  // The ports are spread first, so a member named below replaces a port of the same name. Storage
  // and clipboard are built from the browser's versions, which must be read before Object.assign
  // overwrites them; the clipboard keeps its other methods.
  const desktopMembers: Partial<Platform> = {
    ...createDesktopPorts(bridge, {
      ...openSessionRelay,
      embed: { apiBase: siteApiBase, previewDomain: PREVIEW_BASE_DOMAIN },
      previewViews: info.previewViews,
    }),
    appInfo: () => info,
    storage: langSync.wrapStorage(platform.storage),
    helper,
    localRun: createLocalRun(helper, { bridge, testHooks: isPackagedPage ? undefined : testHooks }),
    sync: createSyncPort(helper, bridge),
    clipboard: { ...platform.clipboard, saveImageFromClipboard: saveImageFromClipboard(bridge) },
    localImport: createLocalImport(helper, bridge, langSync.current),
    registeredDevice,
    connectorOAuth,
    localProjects: {
      // The folder calls return the host's promises as they are, so a failed call reaches the
      // interface.
      pickFolder: () => bridge.invoke('projects:pickLocalFolder'),
      bindFolder: (request) => bridge.invoke('projects:bindLocalFolder', request),
      revealInFinder: (projectId) => bridge.invoke('projects:revealLocalFolder', { projectId }),
      addExtraFolder: (projectId) => bridge.invoke('projects:addLocalExtraFolder', { projectId }),
    },
    // The page's own policy admits no other site.
    probeLatency: (url) => bridge.invoke('net:probeLatency', { url }),
  };
  // Onto the same object: capabilities that change later are written there.
  return { platform: Object.assign(platform, desktopMembers), langSync };
}
