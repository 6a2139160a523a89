import type { Machine } from '@qd/contracts/machine.ts';
import type { Project } from '@qd/contracts/project.ts';
import {
  canExecOnDevice,
  canExecute,
  isCloudVm,
  isRevokedMachine,
  machineOfDevice,
} from '#computer/machines/index.ts';
import {
  findProject,
  hasDevices,
  isDeviceLinkedProject,
  isLocalProject,
  type Host,
  type SelectionContext,
} from './context.ts';

// Where a task can run, and which places go with which projects.

type ProjectId = string | null | undefined;

export type HostReason =
  | 'project_local_only'
  | 'no_local'
  | 'not_on_device'
  | 'feature_off'
  | 'removed'
  | 'offline'
  | 'exec_disabled'
  | 'harness_unsupported';

export interface HostBlock {
  /** Why a task of the project can't run there now. */
  block: HostReason | null;
  offline: boolean;
}

export interface HostOption {
  host: Host;
  kind: 'cloud' | 'local' | 'device';
  /** Of a device. */
  machineId?: string;
  disabled: boolean;
  /** Stands also at an option that is enabled, such as a project's own device while it is offline. */
  reason: HostReason | null;
  offline: boolean;
}

export function hostBlock(context: SelectionContext, host: Host, projectId?: ProjectId): HostBlock {
  const block = hostReason(context, normaliseHost(context, host), projectId) ?? null;
  return { block, offline: block === 'offline' };
}

function hostReason(
  context: SelectionContext,
  host: Host,
  projectId: ProjectId,
): HostReason | undefined {
  const { here, machines } = context;
  const project = findProject(context, projectId);
  const isLocal = project !== undefined && isLocalProject(project);

  if (host === 'cloud') return isLocal ? 'project_local_only' : undefined;
  if (host === 'local') {
    if (!here.local) return 'no_local';
    const isHere = isLocal
      ? Boolean(here.deviceId) && project.local_device_id === here.deviceId
      : !machines || mayHold(context, machineOfDevice(machines, here.deviceId), projectId);
    return isHere ? undefined : 'not_on_device';
  }

  if (!hasDevices(context)) return 'feature_off';
  if (!machines) return undefined;
  const machine = machines.find(({ machine_id }) => machine_id === host);
  if (!machine || !canExecute(machine)) return 'removed';
  if (machine.status !== 'online') return 'offline';
  if (machine.exec_enabled === false) return 'exec_disabled';
  const isThere = isLocal
    ? machine.device_id === project.local_device_id
    : mayHold(context, machine, projectId);
  if (!isThere) return 'not_on_device';
  const { harness, localExec } = context;
  return harness && !canExecOnDevice(harness, localExec) ? 'harness_unsupported' : undefined;
}

/** False only when it is known that the machine has no copy of the project. */
function mayHold(
  { replicas }: SelectionContext,
  machine: Machine | undefined,
  projectId: ProjectId,
): boolean {
  if (!projectId || replicas?.projectId !== projectId) return true;
  return machine !== undefined && replicas.machineIds.has(machine.machine_id);
}

/** A project's own device may be chosen while it is offline: it will come back. */
export function hostAllowed(context: SelectionContext, host: Host, projectId?: ProjectId): boolean {
  const { block } = hostBlock(context, host, projectId);
  if (block !== 'offline') return block === null;
  const project = findProject(context, projectId);
  return (
    project !== undefined &&
    isLocalProject(project) &&
    preferredHost(context, projectId) === normaliseHost(context, host)
  );
}

/** The machines of the cloud server and of this computer go by their own names. */
export function normaliseHost(context: SelectionContext, host: Host): Host {
  const machine = context.machines?.find(({ machine_id }) => machine_id === host);
  if (!machine) return host;
  if (isCloudVm(machine)) return 'cloud';
  return isThisComputer(context, machine) ? 'local' : host;
}

function isThisComputer({ here }: SelectionContext, machine: Machine): boolean {
  return here.local && Boolean(here.deviceId) && machine.device_id === here.deviceId;
}

/** The place where a project is at home. Nothing for a local project whose device is gone. */
function preferredHost(context: SelectionContext, projectId?: ProjectId): Host | undefined {
  const project = findProject(context, projectId);
  if (!project) return 'cloud';
  if (isLocalProject(project)) return hostOfDevice(context, project);
  if (!isDeviceLinkedProject(project)) return 'cloud';
  const host = hostOfDevice(context, project);
  return host && !hostBlock(context, host, projectId).block ? host : 'cloud';
}

function hostOfDevice(
  { here, machines = [] }: SelectionContext,
  { local_device_id: deviceId }: Project,
): Host | undefined {
  if (!deviceId) return undefined;
  if (here.local && deviceId === here.deviceId) return 'local';
  const machine = machineOfDevice(machines, deviceId);
  return machine && !isRevokedMachine(machine) ? machine.machine_id : undefined;
}

export function defaultHost(context: SelectionContext, projectId?: ProjectId): Host {
  return preferredHost(context, projectId) ?? 'cloud';
}

/** The remembered place, if the project can run there. */
export function resolveHost(
  context: SelectionContext,
  remembered: Host | undefined,
  projectId: ProjectId,
): Host {
  const host = remembered && normaliseHost(context, remembered);
  const isUsable = host && !hostBlock(context, host, projectId).block;
  return isUsable ? host : defaultHost(context, projectId);
}

/** The places to choose from: the cloud server, this computer, the other devices. */
export function hostOptions(context: SelectionContext, projectId?: ProjectId): HostOption[] {
  const option = (host: Host, kind: HostOption['kind']): HostOption => {
    const { block, offline } = hostBlock(context, host, projectId);
    return {
      host,
      kind,
      ...(kind === 'device' && { machineId: host }),
      disabled: !hostAllowed(context, host, projectId),
      reason: block,
      offline,
    };
  };
  const devices = (hasDevices(context) && context.machines) || [];
  return [
    option('cloud', 'cloud'),
    ...(context.here.local ? [option('local', 'local')] : []),
    ...devices
      .filter((machine) => !isCloudVm(machine) && canExecute(machine))
      .filter((machine) => !isThisComputer(context, machine))
      .map(({ machine_id }) => option(machine_id, 'device')),
  ];
}
