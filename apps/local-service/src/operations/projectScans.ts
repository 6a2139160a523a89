import { createHash, randomUUID } from 'node:crypto';
import type { ProjectScan } from '@qd/contracts/machine.ts';
import type {
  FoundProject,
  FoundProjects,
  MachineError,
  MachineServiceFrame,
} from '@qd/contracts/machineSocket.ts';
import type { Project } from '@qd/contracts/project.ts';
import {
  owns,
  ServiceError,
  type OperationHandler,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, requireText } from '../params.ts';
import { defineTable, type ServiceState } from '../state.ts';
import { machineOf, machines, type KeptMachine } from './machines.ts';
import { ownWorkspace } from './workspace.ts';

/** A look for projects on a machine's disk, with what the machine has said so far. */
interface KeptScan {
  scan_id: string;
  machine_id: string;
  workspace_id: string;
  asked_ms: number;
  answer?: FoundProjects | { error: MachineError };
}

const projectScans = defineTable<KeptScan>('project-scans');

const ANSWER_MS = 60_000;
/** By then the folders may be others. */
const LIFE_MS = 30 * 60_000;

export interface ProjectScanOptions {
  /** False: the machine isn't connected. */
  tellMachine: (machineId: string, frame: MachineServiceFrame) => boolean;
  createProject: OperationHandler<Project>;
}

/** Finds projects on the user's computers, and adds those that the user picks. */
export const projectScanHandlers = (options: ProjectScanOptions) =>
  ({
    'machine.RequestProjectScan'(params, context): ProjectScan {
      const { state } = context;
      const { machine_id, status, capabilities = [] } = machineOf(params, context);
      const { workspace_id } = ownWorkspace(params, context);
      if (status === 'revoked') throw new ServiceError('NOT_FOUND');
      if (!capabilities.includes('project_scan')) throw conflict('unsupported');
      const scan_id = `scan_${randomUUID()}`;
      const isAsked = options.tellMachine(machine_id, { type: 'scan_projects', data: { scan_id } });
      if (!isAsked) throw conflict('machine_offline');

      const scans = projectScans(state);
      for (const old of scans.values()) if (ageOf(old, state) > LIFE_MS) scans.delete(old.scan_id);
      const scan = { scan_id, machine_id, workspace_id, asked_ms: state.now() };
      scans.set(scan_id, scan);
      return shownScan(scan, state);
    },

    'machine.GetProjectScan': (params, context) =>
      shownScan(scanOf(params, context), context.state),

    /** The projects stay on their machine. Only the user can open their folders there to agents. */
    async 'machine.RequestProjectImport'(params, context): Promise<ProjectScan> {
      const { state } = context;
      const scan = scanOf(params, context);
      const { status, projects = [] } = shownScan(scan, state);
      if (status !== 'completed') throw conflict(status);
      const { paths } = params;
      if (!Array.isArray(paths)) throw invalid('paths');
      const wanted = projects.filter(({ path }) => paths.includes(path));
      if (wanted.length < new Set(paths).size) throw invalid('paths');

      const machine = machines(state).get(scan.machine_id)!;
      for (const { name, path, imported_project_id } of wanted) {
        if (imported_project_id !== undefined) continue;
        const local = {
          local_device_id: machine.device_id,
          local_path_hash: hashOf(path, machine),
        };
        await options.createProject(
          {
            workspace_id: scan.workspace_id,
            name,
            run_location: 'local',
            local_origin: 'folder',
            local_display_name: name,
            ...local,
          },
          context,
        );
      }
      return shownScan(scan, state);
    },
  }) satisfies OperationHandlers;

export function keepFoundProjects(
  state: ServiceState,
  machineId: string,
  { scan_id, ...answer }: { scan_id: string } & NonNullable<KeptScan['answer']>,
): void {
  const scan = projectScans(state).get(scan_id);
  if (scan?.machine_id === machineId) projectScans(state).set(scan_id, { ...scan, answer });
}

function scanOf(params: Params, owner: Owner): KeptScan {
  const scan = projectScans(owner.state).get(requireText(params, 'scan_id'));
  if (!scan || !owns(owner, scan.workspace_id)) throw new ServiceError('NOT_FOUND');
  return scan;
}

function shownScan(scan: KeptScan, state: ServiceState): ProjectScan {
  const { scan_id, machine_id, workspace_id, answer } = scan;
  const machine = machines(state).get(machine_id)!;
  if (ageOf(scan, state) > LIFE_MS) return { scan_id, status: 'expired' };
  if (!answer) {
    if (machine.status !== 'online') {
      return { scan_id, status: 'failed', error_reason: 'machine_offline' };
    }
    if (ageOf(scan, state) > ANSWER_MS) {
      return { scan_id, status: 'failed', error_reason: 'no_response' };
    }
    return { scan_id, status: 'pending' };
  }
  if ('error' in answer) {
    const { message } = answer.error;
    return { scan_id, status: 'failed', error_reason: 'scan_failed', error_message: message };
  }
  const projects = answer.projects.map((found) => {
    const { name, path, harnesses } = found;
    const imported_project_id = projectOfFolder(found, { machine, workspace_id, state });
    return { name, path, harnesses, ...(imported_project_id && { imported_project_id }) };
  });
  return { scan_id, status: 'completed', projects };
}

interface Place {
  machine: KeptMachine;
  workspace_id: string;
  state: ServiceState;
}

/** The workspace's project that lies in this folder already. */
function projectOfFolder(
  { path, project_id }: FoundProject,
  { machine, workspace_id, state }: Place,
): string | undefined {
  const hash = hashOf(path, machine);
  return [...state.projects.values()].find(
    (project) =>
      project.workspace_id === workspace_id &&
      (project.project_id === project_id ||
        (project.local_device_id === machine.device_id && project.local_path_hash === hash)),
  )?.project_id;
}

/** As the app on that machine makes it of a real path. */
function hashOf(path: string, { platform }: KeptMachine): string {
  const text = platform === 'macos' ? path.normalize('NFC') : path;
  return createHash('sha256').update(text).digest('hex');
}

function ageOf({ asked_ms }: KeptScan, state: ServiceState): number {
  return state.now() - asked_ms;
}

function conflict(reason: string): ServiceError {
  return new ServiceError('CONFLICT', undefined, { reason });
}
