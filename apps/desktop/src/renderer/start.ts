import type { HelperStatus } from '@qd/core/ipc/records.ts';
import { clearRevokedSessionData } from '@qd/core/realtime/local-data.ts';
import { realtimeUrlOf } from '@qd/core/realtime/realtimeUrl.ts';
import { mount, preparePage, type MountHandle } from '@qd/web-user';
import { PRIMARY_API_BASE } from './config.ts';
import { desktopBridge } from './desktopBridge.ts';
import { createDesktopPlatform } from './desktopPlatform.ts';
import { createDeviceRegistrar } from './device/deviceRegistrar.ts';
import { warn } from './ports/hostSender.ts';
import { createHostToken } from './sign-in/hostToken.ts';
import { loginTexts } from './sign-in/loginTexts.ts';
import { renderLogin } from './sign-in/login.ts';
import { multiplexBridge } from './multiplexBridge.ts';
import { createRegisteredDevice } from './device/registeredDevice.ts';
import { createConnectorOAuthPort, createOpenSessionRelay } from './ports/relays.ts';

// Before the host is asked anything, so that no link it sends meanwhile gets lost.
const bridge = multiplexBridge(desktopBridge());
const openSessionRelay = createOpenSessionRelay(bridge);
const connectorOAuth = createConnectorOAuthPort(bridge);

/**
 * Brings the page from nothing to the sign-in gate or the interface, and from one to the other
 * whenever the host tells of a sign-in or sign-out.
 */
export async function start(root: Element): Promise<void> {
  preparePage();
  const [info, firstDeviceId, helperStatus] = await Promise.all([
    bridge.invoke('app:getInfo'),
    bridge.invoke('app:getDeviceId'),
    bridge.invoke('helper:getStatus').catch((): HelperStatus => ({ state: 'unavailable' })),
  ]);
  const siteApiBase = info.site?.apiBase ?? PRIMARY_API_BASE;
  // The host passes on what the page asks of its own origin.
  const apiBase = `${window.location.origin}/api`;
  let deviceId = firstDeviceId;
  let web: MountHandle | undefined;
  let removeLogin: (() => void) | undefined;
  let notice: string | undefined;

  const hostToken = createHostToken({
    getToken: (force) => bridge.invoke('auth:getToken', ...(force ? [{ forceRefresh: true }] : [])),
    push: (token) => web?.setToken(token),
    onOnline(listener) {
      window.addEventListener('online', listener);
      return () => window.removeEventListener('online', listener);
    },
  });
  const registeredDevice = createRegisteredDevice();
  const registrar = createDeviceRegistrar({
    bridge,
    apiBase,
    clientVersion: `desktop/${info.version}`,
    getToken(force) {
      if (force) hostToken.onUnauthenticated();
      return hostToken.getToken();
    },
    revoke: becomeNewDevice,
    log: warn,
    onDevice: registeredDevice.set,
  });
  const { platform, langSync } = await createDesktopPlatform({
    bridge,
    info,
    siteApiBase,
    helperStatus,
    deviceId: () => deviceId,
    token: {
      kind: 'host',
      getToken: hostToken.getToken,
      onRetry: hostToken.onRetry,
      onUnauthenticated(cause) {
        hostToken.onUnauthenticated();
        registrar.recheck({ immediate: cause?.reason === 'device_revoked' });
      },
    },
    openSessionRelay,
    connectorOAuth,
    registeredDevice: registeredDevice.port,
  });

  function showWeb(): void {
    if (web) return;
    removeLogin?.();
    removeLogin = undefined;
    web = mount(root, {
      platform,
      apiBase,
      wsUrl: realtimeUrlOf(siteApiBase),
      clientVersion: `tolvenar-cloud-desktop/${info.version}`,
    });
    registrar.register();
  }

  function showLogin(): void {
    hostToken.stop();
    registrar.stop();
    web?.setToken(null);
    web?.unmount();
    web = undefined;

    removeLogin ??= renderLogin(root, {
      bridge,
      onSignedIn: showWeb,
      notice,
      lang: langSync.current(),
      legalLinks: info.site?.legal,
    });
    notice = undefined;
  }

  /** The service has removed this device. Its user must sign in again, as on another computer. */
  async function becomeNewDevice(): Promise<string> {
    // The host signs out on the way, which may show the gate before the call returns.
    notice = loginTexts.revoked[langSync.current()];
    try {
      deviceId = await bridge.invoke('app:resetDeviceId');
    } catch (error) {
      notice = undefined;
      throw error;
    }
    // Somebody else may sign in now, to whom the page in view means nothing.
    window.location.replace('#/');
    // The next user's sign-in clears what may be left.
    await clearRevokedSessionData(platform.storage).catch(() => undefined);
    return deviceId;
  }

  let hasChanged = false;
  bridge.on('auth:changed', ({ signedIn }) => {
    hasChanged = true;
    if (signedIn) showWeb();
    else showLogin();
  });
  // Signed in at a host that can't say: the interface asks for a token and tells what is wrong.
  const isSignedIn = await bridge.invoke('auth:isSignedIn').catch(() => true);
  // What the host has told meanwhile is newer than its answer.
  if (hasChanged) return;
  if (isSignedIn) showWeb();
  else showLogin();
}
