import type { RegisterDeviceRequest } from '@qd/contracts/device.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { Language, TextPair } from '@qd/core/text.ts';

export interface DeviceRegistrationInfo {
  /** This installation's own name for itself. */
  clientDeviceId: string;
  /** The computer's name. */
  name: string;
  /** Of the name that a nameless computer gets. */
  locale?: Language;
  platform: 'macos' | 'windows' | 'linux';
  clientVersion?: string;
  hardwareKey?: string;
  /** Called once when the service has revoked this device. Resolves to a new id. */
  regenerateClientDeviceId: () => Promise<string>;
}

export type DeviceRegistrationResult =
  | { status: 'registered'; device: { device_id: string } }
  | { status: 'revoked'; clientDeviceId: string };

const CLIENT_DEVICE_ID = /^[A-Za-z0-9._:-]{1,64}$/;
const HARDWARE_KEY = /^[0-9a-f]{64}$/;
const DEVICE_NAME_MAX = 64;
const CLIENT_VERSION_MAX_BYTES = 64;
const UNNAMED_DEVICE_MSG: TextPair = { zh: '未命名电脑', en: 'Unnamed computer' };

/** Makes this installation a device of the signed-in user, or learns that it must be another one. */
export async function registerDevice(
  api: Pick<ApiClient, 'call'>,
  info: DeviceRegistrationInfo,
): Promise<DeviceRegistrationResult> {
  if (!CLIENT_DEVICE_ID.test(info.clientDeviceId)) throw new Error('client_device_id 格式不对');
  try {
    // The registrar tries again by itself.
    const device = await api.call('sync.RegisterDevice', requestOf(info), { retry: false });
    return { status: 'registered', device };
  } catch (error) {
    if (!isRevoked(error)) throw error;
  }

  const clientDeviceId = await info.regenerateClientDeviceId();
  if (!CLIENT_DEVICE_ID.test(clientDeviceId)) throw new Error('新生成的 client_device_id 格式不对');
  return { status: 'revoked', clientDeviceId };
}

function requestOf(info: DeviceRegistrationInfo): RegisterDeviceRequest {
  const { clientDeviceId, name, locale, platform, clientVersion, hardwareKey } = info;
  // The service refuses the whole request for one bad value.
  const hasVersion =
    clientVersion !== undefined && utf8Bytes(clientVersion) <= CLIENT_VERSION_MAX_BYTES;
  return {
    client_device_id: clientDeviceId,
    name: deviceName(name, locale),
    platform,
    ...(hasVersion && { client_version: clientVersion }),
    ...(hardwareKey !== undefined &&
      HARDWARE_KEY.test(hardwareKey) && { hardware_key: hardwareKey }),
  };
}

function deviceName(name: string, locale: Language = 'zh'): string {
  // The service also trims U+0085, which a script's own white space leaves out.
  const trimmed = name.replace(/^[\s\u0085]+|[\s\u0085]+$/g, '');
  return Array.from(trimmed).slice(0, DEVICE_NAME_MAX).join('') || UNNAMED_DEVICE_MSG[locale];
}

function utf8Bytes(text: string): number {
  return new TextEncoder().encode(text).length;
}

/** The service answers in either way, so a 401 is not always an expired token. */
function isRevoked(error: unknown): boolean {
  return (
    error instanceof ApiError &&
    (error.code === 'CONFLICT' || error.code === 'UNAUTHENTICATED') &&
    error.body?.details?.reason === 'device_revoked'
  );
}
