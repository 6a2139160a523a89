import type { Machine } from '@qd/contracts/machine.ts';
import { parseTimeMs } from '@qd/core/time.ts';

// Machines and devices go by different ids: a device that was set up anew is another machine.

export function isCloudVm({ kind }: Machine): boolean {
  return kind === 'cloud_vm';
}

export function isRevokedMachine({ status, revoked_at }: Machine): boolean {
  return status === 'revoked' || Boolean(revoked_at);
}

/** It is there and made for running an agent's tools, whether or not it may do so now. */
export function canExecute(machine: Machine): boolean {
  return !isRevokedMachine(machine) && machine.capabilities?.includes('exec') === true;
}

/** The machines that can run tools, the cloud server first. */
export function execMachines(machines: readonly Machine[]): readonly Machine[] {
  return machines
    .filter(canExecute)
    .toSorted((a, b) => Number(isCloudVm(b)) - Number(isCloudVm(a)));
}

/** The machine that a device is now, and not one that it was before. */
export function machineOfDevice(
  machines: readonly Machine[],
  deviceId: string | null | undefined,
): Machine | undefined {
  if (!deviceId) return undefined;
  const own = machines.filter((machine) => !isCloudVm(machine) && machine.device_id === deviceId);
  return (
    own.find(({ status }) => status === 'online') ??
    own.find((machine) => !isRevokedMachine(machine)) ??
    own[0]
  );
}

/** Devices that can't be reached now. */
export function offlineDeviceIds(machines: readonly Machine[]): ReadonlySet<string> {
  const ids = new Set(machines.flatMap(({ device_id }) => device_id ?? []));
  return new Set([...ids].filter((id) => isOffline(machineOfDevice(machines, id))));
}

function isOffline(machine: Machine | undefined): boolean {
  return machine !== undefined && machine.status !== 'online';
}

/**
 * Hides what a device was before it was set up anew: of devices with the same name those that are
 * online stay, else the one seen last. What `isKept` names stays too.
 */
export function foldDuplicateMachines(
  machines: readonly Machine[],
  isKept: (machine: Machine) => boolean,
): readonly Machine[] {
  const twins = Map.groupBy(machines, ({ kind, name }) => `${kind} ${name.trim()}`);
  return machines.filter((machine) => {
    if (isCloudVm(machine) || machine.status === 'online' || isKept(machine)) return true;
    const others = twins.get(`${machine.kind} ${machine.name.trim()}`) ?? [];
    if (others.some(({ status }) => status === 'online')) return false;
    const latest = Math.max(...others.map(lastSeen));
    return others.find((other) => lastSeen(other) === latest) === machine;
  });
}

/** Never, if that isn't known. */
function lastSeen({ last_seen_at }: Machine): number {
  return parseTimeMs(last_seen_at) ?? 0;
}
