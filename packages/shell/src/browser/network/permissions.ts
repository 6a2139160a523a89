import { APP_ORIGIN, PAGE_ORIGIN } from '../../origin.ts';
import type { PermissionRule } from '../../partition.ts';
import type { Connection } from '../protocol.ts';

/** What the browser can be told in advance, by the names that the Permissions API has for them. */
const PERMISSIONS = [
  'background-fetch',
  'background-sync',
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'geolocation',
  'idle-detection',
  'keyboard-lock',
  'local-fonts',
  'microphone',
  'midi',
  'nfc',
  'notifications',
  'payment-handler',
  'persistent-storage',
  'pointer-lock',
  'screen-wake-lock',
  'storage-access',
  'window-management',
];

/** The browser's name covers what the host knows as its harmless half. */
const HOST_NAMES: Readonly<Record<string, string>> = {
  'clipboard-write': 'clipboard-sanitized-write',
};

/**
 * Settles the packaged pages' permissions, as the browser asks nobody later. `ownOrigin` is the
 * runtime's own document, which reads the clipboard, hears of the screen lock and may notify the user.
 */
export async function settlePermissions(
  connection: Connection,
  mayUse: PermissionRule,
  ownOrigin: string,
): Promise<void> {
  const set = (name: string, origin: string, isAllowed: boolean) =>
    connection
      .send('Browser.setPermission', {
        permission: { name },
        setting: isAllowed ? 'granted' : 'denied',
        origin,
      })
      // Other browsers know fewer. What they don't know they can't grant either.
      .catch(() => {});
  const requester = { url: `${APP_ORIGIN}/`, isMainFrame: true };
  await Promise.all([
    ...PERMISSIONS.map((name) =>
      set(name, PAGE_ORIGIN, mayUse(HOST_NAMES[name] ?? name, requester)),
    ),
    // The way to the relay.
    set('loopback-network', PAGE_ORIGIN, true),
    set('clipboard-read', ownOrigin, true),
    set('idle-detection', ownOrigin, true),
    set('notifications', ownOrigin, true),
  ]);
}
