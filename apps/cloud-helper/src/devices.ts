import type { ApiClient } from '@qd/core/api/client.ts';
import type { AccountFile } from './accountFile.ts';
import type { HelperConfig } from './config.ts';
import { HelperFailure, requireText } from './failure.ts';
import type { Emit, Methods } from './protocol.ts';

export interface DeviceOptions {
  config: HelperConfig;
  file: AccountFile;
  api: ApiClient;
  emit: Emit;
  /** This computer has its id. */
  onRegistered: () => void;
}

export interface Devices {
  methods: Methods;
  /** Makes this computer one of the user's devices, or learns that it is one. */
  register: () => Promise<void>;
}

/** This computer among the user's devices. */
export function createDevices(options: DeviceOptions): Devices {
  const { config, file, api, emit, onRegistered } = options;

  async function register(): Promise<void> {
    const { device_id } = await api.call('sync.RegisterDevice', {
      client_device_id: config.clientDeviceId,
      name: config.deviceName,
      platform: config.platform,
      client_version: config.clientVersion,
    });
    if (device_id === file.record.device_id) return;
    await file.change(() => ({ device_id, machine_id: undefined }));
    emit('devices.changed', { device_id });
  }

  const methods: Methods = {
    async 'devices.register'(params) {
      if (params?.refresh === true || file.record.device_id === undefined) await register();
      onRegistered();
      return { device_id: file.record.device_id };
    },

    'devices.local': () => ({
      deviceId: file.record.device_id ?? null,
      name: config.deviceName,
      platform: config.platform,
    }),

    'devices.list': () => api.call('sync.ListDevices', {}),

    async 'devices.revoke'(params) {
      const deviceId = requireText(params, 'device_id');
      const { machines = [] } = await api.call('machine.ListMachines', {});
      const machine = machines.find(({ device_id }) => device_id === deviceId);
      if (!machine) throw new HelperFailure('NOT_FOUND', '没有这台设备');
      await api.call('machine.RevokeMachine', { machine_id: machine.machine_id });
      emit('devices.changed', { device_id: deviceId });
      return {};
    },
  };

  return { methods, register };
}
