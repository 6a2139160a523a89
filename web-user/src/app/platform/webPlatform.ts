import { createListeners } from '@qd/core/listeners.ts';
import type { Platform, PlatformCaps } from '@qd/core/platform/platform.ts';
import type { SessionLink } from '@qd/core/platform/ports.ts';
import { webDeviceId } from './auth/deviceId.ts';
import { createWebAuth, type WebAuthOptions } from './auth/webAuth.ts';
import type { WebSessionClient } from './auth/webSession.ts';
import { createWebCheckout } from './checkout.ts';
import { webConnectorNews } from './connectorNews.ts';
import { webClipboard } from '#kit/page/clipboard.ts';
import { createWebNotify } from './notify.ts';
import { withLinkFilter } from '#kit/page/safeUrl.ts';
import { captureScreenFromDisplay } from './screenCapture.ts';
import { withChatBucket } from './storage/chatBucket.ts';
import { createPlatformStorage, type PlatformStorageOptions } from './storage/platformStorage.ts';

export interface WebPlatformOptions {
  webAuth: WebSessionClient;
  version?: string;
  auth?: WebAuthOptions;
  storage?: PlatformStorageOptions;
}

/** The platform of an ordinary browser. */
export function createWebPlatform({
  webAuth,
  version = buildCommitId(),
  auth,
  storage,
}: WebPlatformOptions): Platform {
  const sessionLinks = createListeners<SessionLink>();
  const routes = createListeners<string>();
  const captureScreen = captureScreenFromDisplay(navigator, document);

  return {
    caps: webCapsDefaults(globalThis),
    onCapabilitiesChanged: () => () => {},
    appInfo: () => ({ version, platform: 'web', languages: browserLanguages() }),
    deviceId: webDeviceId,
    openExternal: withLinkFilter(openInNewWindow),
    confirm: confirmOnPage,
    onOpenSession: sessionLinks.add,
    onOpenRoute: routes.add,
    auth: createWebAuth(webAuth, auth),
    canSignOut: true,
    storage: withChatBucket(createPlatformStorage(storage)),
    notify: createWebNotify({ onOpenSession: sessionLinks.emit, onOpenRoute: routes.emit }),
    previewHost: { mode: 'iframe' },
    checkout: createWebCheckout(window.location),
    connectorOAuth: webConnectorNews,
    files: captureScreen ? { captureScreen } : {},
    clipboard: webClipboard,
    slots: {},
  };
}

export function openInNewWindow(url: string): void {
  window.open(url, '_blank', 'noopener,noreferrer');
}

export async function confirmOnPage(message: string): Promise<boolean> {
  return window.confirm(message);
}

/** On Android it has the class, gives the permission, and then shows nothing that comes from a page. */
const REFUSES_NOTIFICATIONS = /Android.* Chrome\//;

export function webCapsDefaults(
  environment: object,
  userAgent = navigator.userAgent,
): PlatformCaps {
  return {
    isClient: false,
    canSync: false,
    canRunLocal: false,
    canNativePreview: false,
    hasSystemTitlebar: false,
    canSystemNotify: 'Notification' in environment && !REFUSES_NOTIFICATIONS.test(userAgent),
    canLocalFiles: false,
    canSelfUpdate: false,
  };
}

/** What the browser prefers, the first choice first. */
function browserLanguages(): string[] {
  if (navigator.languages.length > 0) return [...navigator.languages];
  return navigator.language ? [navigator.language] : [];
}

/** The source that this interface was built from. Empty while developing. */
export function buildCommitId(): string {
  return import.meta.env.VITE_COMMIT_ID ?? '';
}
