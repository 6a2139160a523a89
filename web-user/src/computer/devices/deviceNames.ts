import type { AppServices } from '#app/appServices.ts';
import { createAnswerCache } from '../machines/answerCache.ts';

const names = createAnswerCache<ReadonlyMap<string, string>>();

/** The names of the user's devices, by device. Asked for once; a failure is asked for again. */
export function loadDeviceNames({
  call,
}: AppServices['api']): Promise<ReadonlyMap<string, string>> {
  async function ask() {
    const { devices = [] } = await call('sync.ListDevices', {});
    return new Map(devices.flatMap(({ device_id, name }) => (name ? [[device_id, name]] : [])));
  }
  return names(call, '', ask, Infinity);
}
