import type { Machine } from '@qd/contracts/machine.ts';
import type { Project } from '@qd/contracts/project.ts';

/** Where a task runs: the cloud server, this computer, or a device by its machine's id. */
export type Host = 'cloud' | 'local' | (string & {});

/** What the choice of a place and a project depends on. */
export interface SelectionContext {
  here: {
    /** This computer is offered as a place. */
    local: boolean;
    deviceId?: string | null;
  };
  /** What is open to the user. Devices need `local_exec`. */
  features?: readonly string[];
  /** Unset until they are known. */
  machines?: readonly Machine[];
  /** Unset until they are known. */
  projects?: readonly Project[];
  /** Where the selected project has copies, once that is known. */
  replicas?: { projectId: string; machineIds: ReadonlySet<string> };
  harness?: string;
  /** Whether the agent can work on a device, as far as the cloud server tells. */
  localExec?: boolean;
}

export interface NewSessionSelection {
  readonly host: Host;
  /** Null for a chat outside any project. */
  readonly projectId: string | null;
}

export function hasDevices({ features }: SelectionContext): boolean {
  return features?.includes('local_exec') === true;
}

export function findProject(
  { projects }: SelectionContext,
  projectId: string | null | undefined,
): Project | undefined {
  return projectId ? projects?.find(({ project_id }) => project_id === projectId) : undefined;
}

/** It lives in a folder of one computer and nowhere else. */
export function isLocalProject({ run_location }: Project): boolean {
  return run_location === 'local';
}

/** The one computer that has the project is this one. */
export function isOnThisComputer(context: SelectionContext, projectId: string | null): boolean {
  const { deviceId } = context.here;
  const project = findProject(context, projectId);
  return Boolean(deviceId) && project?.local_device_id === deviceId;
}

/** It is in the cloud, and a computer holds it too. */
export function isDeviceLinkedProject(project: Project): boolean {
  const { local_device_id, local_origin, cloud_attach } = project;
  return !isLocalProject(project) && Boolean(local_device_id || local_origin || cloud_attach);
}
