/*
 * These tests run `registerDevice` against a fake `api` whose `call` either resolves to a device
 * or rejects with a built error. They check the request made from the device's details, the
 * details that are dropped or replaced on the way, and which refusals lead to a new id instead of
 * an error.
 */
import { toApiError } from '@qd/core/api/errors.ts';
import { expect, it, vi } from 'vitest';
import { registerDevice, type DeviceRegistrationInfo } from './registerDevice.ts';

const info: DeviceRegistrationInfo = {
  clientDeviceId: 'd-1',
  name: 'Mac',
  platform: 'macos',
  regenerateClientDeviceId: async () => 'd-2',
};
const refusal = (code: string, reason?: string) =>
  toApiError(409, { code, ...(reason && { details: { reason } }) });

// Each row changes some fields of `info` and names only the part of the request that must follow
// from them. The limits are met exactly: 21 characters of three bytes make 63 bytes, within the 64
// allowed, and the name is cut by code points, so no surrogate pair is split.
it.each<[string, Partial<DeviceRegistrationInfo>, object]>([
  ['what it knows', {}, { client_device_id: 'd-1', name: 'Mac', platform: 'macos' }],
  ['a name for the nameless', { name: ' \u0085 ' }, { name: '未命名电脑' }],
  ['one in English too', { name: '', locale: 'en' }, { name: 'Unnamed computer' }],
  ['whole characters', { name: ` ${'𠮷'.repeat(70)}` }, { name: '𠮷'.repeat(64) }],
  ['a version that fits', { clientVersion: '版'.repeat(21) }, { client_version: '版'.repeat(21) }],
  ['a key that is one', { hardwareKey: 'a1'.repeat(32) }, { hardware_key: 'a1'.repeat(32) }],
])('sends %s', async (_what, fields, expected) => {
  const api = { call: vi.fn().mockResolvedValue({ device_id: 'dev_1' }) };
  const result = await registerDevice(api, { ...info, ...fields });
  expect(result).toEqual({ status: 'registered', device: { device_id: 'dev_1' } });
  expect(api.call).toHaveBeenCalledExactlyOnceWith(
    'sync.RegisterDevice',
    expect.objectContaining(expected),
    { retry: false },
  );
});

it('leaves out what the service would refuse', async () => {
  const api = { call: vi.fn().mockResolvedValue({ device_id: 'dev_1' }) };
  await registerDevice(api, {
    ...info,
    clientVersion: '版'.repeat(22),
    hardwareKey: 'A1'.repeat(32),
  });
  // 22 such characters make 66 bytes, and the key has capitals where only lower-case hex passes.
  // Both keys must be absent, not present as undefined.
  expect(Object.keys(api.call.mock.calls[0]![1])).toEqual(['client_device_id', 'name', 'platform']);
  await expect(registerDevice(api, { ...info, clientDeviceId: 'a b' })).rejects.toThrow(
    'client_device_id 格式不对',
  );
  // Still the one call from above: a malformed id is thrown out before anything is sent.
  expect(api.call).toHaveBeenCalledOnce();
});

// Code and reason must both fit. The reason alone isn't enough under FORBIDDEN, nor is
// UNAUTHENTICATED without the reason.
it.each([
  { error: refusal('CONFLICT', 'device_revoked'), isRevoked: true },
  { error: refusal('UNAUTHENTICATED', 'device_revoked'), isRevoked: true },
  { error: refusal('UNAUTHENTICATED'), isRevoked: false },
  { error: refusal('FORBIDDEN', 'device_revoked'), isRevoked: false },
])('takes $error.code with $error.body.details for a revoked device: $isRevoked', async (row) => {
  const registered = registerDevice({ call: () => Promise.reject(row.error) }, info);
  if (row.isRevoked) expect(await registered).toEqual({ status: 'revoked', clientDeviceId: 'd-2' });
  else await expect(registered).rejects.toBe(row.error);
});
