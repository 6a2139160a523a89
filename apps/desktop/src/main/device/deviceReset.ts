import type { HelperStatus } from '@qd/core/ipc/records.ts';
import type { HostAuth } from '../auth/desktopAuth.ts';
import type { DeviceIdStore } from './deviceId.ts';
import { mainCommon, tr } from '../i18n.ts';

export interface DeviceResetOptions {
  /** The restore of the saved sign-in. */
  authReady: Promise<unknown>;
  auth: Pick<HostAuth, 'signOut'>;
  deviceId: Pick<DeviceIdStore, 'reset'>;
  /** The local execution program, which starts over under the new id. */
  helper: { status: () => HelperStatus; restart: () => Promise<void> };
  /** Milliseconds, for measuring spans. */
  now?: () => number;
}

/** An injected script must not keep changing who this computer is. */
const DEVICE_RESET_MIN_MS = 60_000;

/** Makes this computer a new device, as the page asks when the service has revoked the old one. */
export function createDeviceReset(options: DeviceResetOptions): () => Promise<string> {
  const { authReady, auth, deviceId, helper, now = () => performance.now() } = options;
  let lastStart = -Infinity;

  return async () => {
    await authReady;
    if (now() - lastStart < DEVICE_RESET_MIN_MS) throw new Error(tr(mainCommon.tooFrequent));
    lastStart = now();

    // First, so that no token stays bound to the old id.
    await auth.signOut();
    const id = await deviceId.reset();
    const { state } = helper.status();
    // Fails only while the app ends, and the program with it.
    if (state !== 'stopped' && state !== 'unavailable') helper.restart().catch(() => {});
    return id;
  };
}
