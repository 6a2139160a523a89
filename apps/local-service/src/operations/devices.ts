/*
 * Registers a user's devices and lists those that aren't revoked. Registration can be repeated:
 * client_device_id finds the earlier record, whose device_id is kept while the other details are
 * replaced. Each registration also passes the device on to addMachineOf.
 */
import { randomUUID } from 'node:crypto';
import { DEVICE_REVOKED, deviceOf, devices, type Device } from '../devices.ts';
import { ServiceError, type OperationHandlers } from '../operation.ts';
import { readText, requireText } from '../params.ts';
import { addMachineOf } from './machines.ts';

export const deviceHandlers = {
  'sync.RegisterDevice'(params, { state, user }) {
    const { user_id } = user;
    const client_device_id = requireText(params, 'client_device_id');
    const known = deviceOf(state, user_id, client_device_id);
    // This has to come before the write: the record built below has no `revoked` field, so storing
    // it would bring a revoked device back.
    if (known?.revoked) throw new ServiceError('CONFLICT', undefined, { reason: DEVICE_REVOKED });

    const device: Device = {
      device_id: known?.device_id ?? `dev_${randomUUID()}`,
      user_id,
      client_device_id,
      name: requireText(params, 'name'),
      platform: requireText(params, 'platform'),
      client_version: readText(params, 'client_version'),
      hardware_key: readText(params, 'hardware_key'),
    };
    devices(state).set(device.device_id, device);
    addMachineOf({ state, user }, device);
    return device;
  },

  'sync.ListDevices': (_params, { state, user }) => ({
    devices: [...devices(state).values()].filter(
      ({ user_id, revoked }) => user_id === user.user_id && !revoked,
    ),
  }),
} satisfies OperationHandlers;
