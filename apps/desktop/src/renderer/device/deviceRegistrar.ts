import { createBrowserRuntime } from '@qd/browser/runtime.ts';
import { createApiClient, isSignInRefusal } from '@qd/core/api/client.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import type { Log } from '../ports/hostSender.ts';
import { registerDevice, type DeviceRegistrationInfo } from './registerDevice.ts';

export interface DeviceRegistrarOptions {
  bridge: DesktopBridge;
  apiBase: string;
  clientVersion: string;
  /** `force`: a fresh one, since the service has refused the last. */
  getToken: (force: boolean) => Promise<KelvaneToken | null>;
  /** Makes this computer a new device. Resolves to its new id. */
  revoke: () => Promise<string>;
  log?: Log;
  /** The id that the service gave this computer; null while there is none. */
  onDevice?: (deviceId: string | null) => void;
  setTimer?: Scheduler['setTimeout'];
  now?: () => number;
}

/** Keeps this computer registered as a device of whoever is signed in. */
export interface DeviceRegistrar {
  register: () => void;
  /** Looks whether the service still knows the device. Rarely, unless it must be `immediate`. */
  recheck: (options?: { immediate?: boolean }) => void;
  /** Signed out. */
  stop: () => void;
}

/** The waits before the retries of a failed registration. */
const RETRY_MS = [5_000, 30_000, 120_000];
const NO_RETRY = RETRY_MS.length;
const RECHECK_MIN_MS = 60_000;

const page = createBrowserRuntime();

export function createDeviceRegistrar(options: DeviceRegistrarOptions): DeviceRegistrar {
  const { bridge, apiBase, clientVersion, getToken, revoke, log, onDevice } = options;
  const { setTimer = page.scheduler.setTimeout, now = page.scheduler.now } = options;
  // Raised by every sign-out: runs, retries and revocations from before it do nothing more.
  let generation = 0;
  let isRunning = false;
  let isWantedAgain = false;
  let lastRunMs = -Infinity;
  let isForceNext = false;

  const api = createApiClient({
    runtime: page,
    baseUrl: apiBase,
    auth: {
      mode: 'token',
      async getToken() {
        const force = isForceNext;
        isForceNext = false;
        const token = await getToken(force);
        if (!token) throw new Error('没有登录令牌');
        return token;
      },
      // Each attempt deals with a refused token itself.
      refresh: async () => false,
      onUnauthenticated() {},
    },
  });

  /** `retry` counts the failed runs before this one. */
  async function run(own: number, retry: number): Promise<void> {
    if (own !== generation) return;
    if (isRunning) {
      isWantedAgain = true;
      return;
    }

    isRunning = true;
    lastRunMs = now();
    let retryMs: number | undefined;
    try {
      await attempt(own);
    } catch (error) {
      log?.(`[device] 登记失败：${error instanceof Error ? error.name : 'unknown'}`);
      retryMs = RETRY_MS[retry];
    }
    isRunning = false;

    if (isWantedAgain) {
      isWantedAgain = false;
      void run(generation, 0);
    } else if (retryMs !== undefined && own === generation) {
      setTimer(() => void run(own, retry + 1), retryMs);
    }
  }

  async function attempt(own: number): Promise<void> {
    const [{ platform }, clientDeviceId, name, hardwareKey] = await Promise.all([
      bridge.invoke('app:getInfo'),
      bridge.invoke('app:getDeviceId'),
      bridge.invoke('app:getDeviceName'),
      readHardwareKey(),
    ]);
    if (own !== generation) return;

    const info: DeviceRegistrationInfo = {
      clientDeviceId,
      name,
      platform: platformName(platform),
      clientVersion,
      hardwareKey,
      async regenerateClientDeviceId() {
        if (own !== generation) throw new Error('登记已作废');
        return revoke();
      },
    };
    const registerOnce = async () => {
      const result = await registerDevice(api, info);
      if (own !== generation) return;
      onDevice?.(result.status === 'registered' ? result.device.device_id : null);
    };

    try {
      await registerOnce();
    } catch (error) {
      if (!isSignInRefusal(error) || own !== generation) throw error;
      isForceNext = true;
      await registerOnce();
    }
  }

  /** By it the service recognises a computer whose app was installed anew. It does without, too. */
  async function readHardwareKey(): Promise<string | undefined> {
    try {
      const token = await getToken(false);
      return token
        ? await bridge.invoke('app:getHardwareKey', { userId: token.user_id })
        : undefined;
    } catch {
      return undefined;
    }
  }

  return {
    register: () => void run(generation, 0),
    recheck({ immediate = false } = {}) {
      // A run that is under way may have been sent before the device was revoked.
      const isDue = immediate || (!isRunning && now() - lastRunMs >= RECHECK_MIN_MS);
      if (isDue) void run(generation, NO_RETRY);
    },
    stop() {
      generation += 1;
      isWantedAgain = false;
      onDevice?.(null);
    },
  };
}

function platformName(platform: string): DeviceRegistrationInfo['platform'] {
  if (platform === 'darwin') return 'macos';
  return platform === 'win32' ? 'windows' : 'linux';
}
