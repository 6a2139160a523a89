import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import type { ProjectReplica } from '@qd/contracts/project.ts';
import { owns, projectOf, ServiceError, type Owner, type OperationHandlers } from '../operation.ts';
import { readText, requireText } from '../params.ts';
import { defineTable } from '../state.ts';

/** A machine as the service keeps it, with what it lets tasks do. */
export interface KeptMachine extends Machine {
  workspace_id: string;
  policy?: MachinePolicy;
}

export const machines = defineTable<KeptMachine>('machines');

const USUAL_POLICY: MachinePolicy = {
  exec_scope: 'global',
  sensitive_paths_mode: 'confirm',
  permission_cap: 'full',
  secret_allowlist_mode: 'all',
};

/** The copies of each project on the user's machines, by project. */
export const projectReplicas = defineTable<ProjectReplica[]>('replicas');

export const machineHandlers: OperationHandlers = {
  'machine.ListMachines': (params, context) => ({
    machines: ownMachines(context, readText(params, 'workspace_id')).map(
      ({ workspace_id: _workspace, policy: _policy, ...machine }) => machine,
    ),
  }),

  'machine.GetMachinePolicy'(params, context) {
    const id = requireText(params, 'machine_id');
    const machine = ownMachines(context).find(({ machine_id }) => machine_id === id);
    if (!machine) throw new ServiceError('NOT_FOUND');
    return {
      ...USUAL_POLICY,
      exec_enabled: machine.exec_enabled,
      ...machine.policy,
      machine_id: id,
    };
  },

  'project.ListReplicas'(params, context) {
    const { project_id } = projectOf(params, context);
    return { replicas: projectReplicas(context.state).get(project_id) ?? [] };
  },
};

/** The most that tasks may do on a machine without asking. */
export function permissionCapOf(owner: Owner, machineId: string | undefined) {
  const machine = ownMachines(owner).find(({ machine_id }) => machine_id === machineId);
  return machine?.policy?.permission_cap ?? undefined;
}

function ownMachines(owner: Owner, workspaceId?: string): KeptMachine[] {
  return [...machines(owner.state).values()].filter(
    ({ workspace_id }) =>
      owns(owner, workspace_id) && workspace_id === (workspaceId ?? workspace_id),
  );
}
