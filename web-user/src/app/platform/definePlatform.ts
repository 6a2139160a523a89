/*
 * Puts together the platform object of a page: the browser's defaults come first, and the host's
 * options are laid over them. Links and questions pass through the same filters whether the host
 * or the browser handles them. The token source decides the sign-in: a host's tokens replace the
 * cookie session, otherwise a lazy session client is used, which `bindWebSessionClient` can later
 * exchange for the services' own.
 */
import type { HostTokenSource } from '@qd/core/platform/auth.ts';
import type { LocalRunPort, RunLocation } from '@qd/core/platform/localRun.ts';
import type { Platform, PlatformCaps, PlatformSlots } from '@qd/core/platform/platform.ts';
import type { Subscribe } from '@qd/core/platform/ports.ts';
import { webDeviceId } from './auth/deviceId.ts';
import { createHostAuth } from './auth/hostAuth.ts';
import {
  createWebSessionClient,
  lazyWebSessionClient,
  type WebSessionClient,
} from './auth/webSession.ts';
import { withLinkFilter } from '#kit/page/safeUrl.ts';
import { markUnseen } from '#kit/text/unseen.ts';
import { confirmOnPage, createWebPlatform, openInNewWindow } from './webPlatform.ts';

/** What a host does itself. The browser does the rest. */
export interface PlatformOptions {
  caps?: Partial<PlatformCaps>;
  onCapabilitiesChanged?: Subscribe<Partial<PlatformCaps>>;
  openExternal?: (url: string) => void;
  confirm?: (message: string) => Promise<boolean>;
  deviceId?: () => string;
  /** `memory`: the page signs in by itself. */
  token?: { kind: 'memory' } | HostTokenSource;
  /**
   * Only read together with a host's token source. Without it such a platform can't sign out.
   */
  signOut?: () => Promise<void>;
  slots?: PlatformSlots;
  runLocationChoice?: () => RunLocation | undefined;
  onSessionCreated?: LocalRunPort['onSessionCreated'];
}

const defaultHostOptions = {
  openExternal: openInNewWindow,
  confirm: confirmOnPage,
  deviceId: webDeviceId,
  token: { kind: 'memory' },
} satisfies PlatformOptions;

/**
 * Keeps each platform's `bind` out of the public `Platform` type. The weak keys don't hold a
 * platform in memory. Only platforms that sign in by themselves are entered.
 */
const sessionClientBinders = new WeakMap<Platform, (client: WebSessionClient) => void>();

/** Builds the platform of a page. A host may write further members onto the result. */
export function definePlatform(options: PlatformOptions = {}): Platform {
  const {
    openExternal = defaultHostOptions.openExternal,
    confirm = defaultHostOptions.confirm,
    deviceId = defaultHostOptions.deviceId,
    token = defaultHostOptions.token,
    onCapabilitiesChanged,
    runLocationChoice,
    onSessionCreated,
  } = options;
  // Creates no client yet; that happens on the first call to `webAuth`, unless one was bound
  // before.
  const { webAuth, bind } = lazyWebSessionClient(createWebSessionClient);
  const defaults = createWebPlatform({ webAuth });

  const platform: Platform = {
    ...defaults,
    caps: { ...defaults.caps, ...options.caps },
    openExternal: withLinkFilter(openExternal),
    confirm: (message) => confirm(markUnseen(message)),
    deviceId,
    slots: { ...options.slots },
  };

  if (onCapabilitiesChanged) {
    platform.onCapabilitiesChanged = (listener) =>
      onCapabilitiesChanged((changed) => {
        // Builds a new object from the current one, so that members missing from the report keep
        // their value and earlier copies stay as they were. This runs only while somebody is
        // subscribed.
        platform.caps = { ...platform.caps, ...changed };
        listener(platform.caps);
      });
  }
  if (runLocationChoice || onSessionCreated) {
    platform.localRun = {
      // 'cloud' stands in both when the host gave no function and when its function answers
      // undefined.
      runLocationChoice: () => runLocationChoice?.() ?? 'cloud',
      onSessionCreated: (session, start) => onSessionCreated?.(session, start),
    };
  }
  if (token.kind === 'host') {
    platform.auth = createHostAuth(token, options.signOut);
    platform.canSignOut = options.signOut !== undefined;
    // The spread above has copied the browser's checkout, so it has to be taken out again.
    delete platform.checkout;
  } else {
    sessionClientBinders.set(platform, bind);
  }
  return platform;
}

/**
 * Has the platform use the services' session client, so that both share one sign-in. Does nothing
 * for a platform that a host signs in.
 */
export function bindWebSessionClient(platform: Platform, client: WebSessionClient): void {
  sessionClientBinders.get(platform)?.(client);
}
