import { defineTable, type ServiceState } from './state.ts';

/** An installation of the app on which a user has signed in. */
export interface Device {
  device_id: string;
  user_id: string;
  /** The installation's own name for itself; it takes a new one after a removal. */
  client_device_id: string;
  name: string;
  platform: string;
  client_version?: string;
  hardware_key?: string;
  revoked?: boolean;
}

export const devices = defineTable<Device>('devices');

export const DEVICE_REVOKED = 'device_revoked';

export function deviceOf(
  state: ServiceState,
  userId: string,
  clientDeviceId: string,
): Device | undefined {
  return [...devices(state).values()].find(
    (device) => device.user_id === userId && device.client_device_id === clientDeviceId,
  );
}

export function isRevoked(state: ServiceState, userId: string, clientDeviceId = ''): boolean {
  return deviceOf(state, userId, clientDeviceId)?.revoked === true;
}
