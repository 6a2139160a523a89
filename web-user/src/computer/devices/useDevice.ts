import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useOfflineDeviceIds } from '../machines/index.ts';
import { loadDeviceNames } from './deviceNames.ts';

/** The name of a device, once it is known. Without an id nothing is asked. */
export function useDeviceName(deviceId: string | undefined): string | undefined {
  const { api } = useAppServices();
  const { data: names } = useAsyncData(
    async () => (deviceId ? loadDeviceNames(api) : undefined),
    [api, deviceId],
  );
  return deviceId && names?.get(deviceId);
}

/** Whether a device is known to be out of reach, asked for whenever `isAsked` becomes true. */
export function useDeviceOffline(deviceId: string | undefined, isAsked: boolean): boolean {
  const offlineIds = useOfflineDeviceIds(isAsked && Boolean(deviceId));
  return deviceId !== undefined && (offlineIds?.has(deviceId) ?? false);
}
