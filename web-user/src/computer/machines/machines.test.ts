/*
 * Checks the cached readers of lists, policies and replicas against a fake call, and the rule for
 * when a device is offline. The cache tests run on fake timers, and the counts of calls show
 * whether an answer was reused.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { getMachinePolicyCached, listMachinesCached, listReplicasCached } from './machineLists.ts';
import { offlineDeviceIds } from './machineRules.ts';

/**
 * The readers take nothing but call from the api, so the cast stands in for the rest.
 */
const apiOf = (call: (operation: string, params: unknown) => Promise<unknown>) =>
  ({ call }) as AppServices['api'];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('asks once for everybody within 30 seconds, and again after a failure', async () => {
  const call = vi.fn(async () => ({ machines: [] }));
  const api = apiOf(call);
  await Promise.all([listMachinesCached(api, 'w1'), listMachinesCached(api, 'w1')]);
  // One millisecond short of the 30 seconds, so the next read still gets the first answer.
  vi.advanceTimersByTime(29_999);
  await listMachinesCached(api, 'w1');
  expect(call.mock.calls).toEqual([['machine.ListMachines', { workspace_id: 'w1' }]]);
  // The answer is 29_999 ms old, more than the 15_000 accepted here, so this asks again. The list
  // without a workspace is kept apart from that of w1, which makes the third call.
  await listMachinesCached(api, 'w1', 15_000);
  await listMachinesCached(api);
  expect(call).toHaveBeenCalledTimes(3);

  call.mockRejectedValueOnce(new Error('offline'));
  // The failure reaches the caller but isn't kept: the next read of w2 asks again and gets a list.
  await expect(listMachinesCached(api, 'w2')).rejects.toThrow('offline');
  expect(await listMachinesCached(api, 'w2')).toEqual([]);
});

it('reads a policy that fails as none, and copies without those that were removed', async () => {
  const api = apiOf(async (operation) => {
    if (operation !== 'project.ListReplicas') throw new Error('offline');
    // The first copy has no state at all and still counts, as only 'removed' is left out.
    return { replicas: [{ machine_id: 'm1' }, { machine_id: 'm2', state: 'removed' }] };
  });
  expect(await getMachinePolicyCached(api, 'w1', 'm1')).toBeUndefined();
  expect(await listReplicasCached(api, 'p1')).toEqual(new Set(['m1']));
});

it('takes a device for offline only when none of its machines is online', () => {
  const machine = (device_id: string, status: string): Machine => ({
    machine_id: `${device_id}-${status}`,
    device_id,
    kind: 'desktop',
    name: 'Mac',
    status,
  });
  // The revoked record of 'twice' comes first on purpose: the online one must win whatever the
  // order. 'gone' has only a revoked record, and that makes it offline.
  const machines = [
    machine('twice', 'revoked'),
    machine('twice', 'online'),
    machine('asleep', 'offline'),
    machine('gone', 'revoked'),
  ];
  expect(offlineDeviceIds(machines)).toEqual(new Set(['asleep', 'gone']));
});
