import type { Project } from '@qd/contracts/project.ts';
import { isRevokedMachine, machineOfDevice } from '#computer/machines/index.ts';
import { findProject, hasDevices, isLocalProject, type SelectionContext } from './context.ts';

// Which projects a new task can belong to.

export type ProjectReason = 'missing' | 'no_device' | 'feature_off' | 'device_removed';

export interface ProjectBlock {
  /** Why no task of the project can run. */
  block: ProjectReason | null;
  /** Its device can't be reached now. The project can be chosen all the same. */
  offline: boolean;
}

export interface FolderOption {
  /** Null for no project. */
  projectId: string | null;
  disabled: boolean;
  reason: ProjectReason | null;
  offline: boolean;
}

const USABLE: ProjectBlock = { block: null, offline: false };

export function projectBlock(
  context: SelectionContext,
  projectId: string | null | undefined,
): ProjectBlock {
  if (!projectId || !context.projects) return USABLE;
  const project = findProject(context, projectId);
  return project ? blockOf(context, project) : { block: 'missing', offline: false };
}

function blockOf(context: SelectionContext, project: Project): ProjectBlock {
  const { here, machines } = context;
  const { local_device_id: deviceId } = project;
  if (!isLocalProject(project)) return USABLE;
  if (!deviceId) return { block: 'no_device', offline: false };
  if (here.local && deviceId === here.deviceId) return USABLE;
  if (!hasDevices(context)) return { block: 'feature_off', offline: false };
  if (!machines) return USABLE;
  const machine = machineOfDevice(machines, deviceId);
  if (!machine || isRevokedMachine(machine)) return { block: 'device_removed', offline: false };
  return { block: null, offline: machine.status !== 'online' };
}

/** No project first. A project without a device is at home nowhere, and isn't offered. */
export function folderOptions(context: SelectionContext): FolderOption[] {
  const options = (context.projects ?? []).map((project): FolderOption => {
    const { block, offline } = blockOf(context, project);
    return { projectId: project.project_id, disabled: block !== null, reason: block, offline };
  });
  return [
    { projectId: null, disabled: false, reason: null, offline: false },
    ...options.filter(({ reason }) => reason !== 'no_device'),
  ];
}
