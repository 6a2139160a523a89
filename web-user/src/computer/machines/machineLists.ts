import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import type { AppServices } from '#app/appServices.ts';
import { createAnswerCache } from './answerCache.ts';

type Api = AppServices['api'];

const machineLists = createAnswerCache<readonly Machine[]>();
const policies = createAnswerCache<MachinePolicy | undefined>();
const replicas = createAnswerCache<ReadonlySet<string>>();

/** The machines of a workspace, or without one all that the user has. */
export function listMachinesCached(
  { call }: Api,
  workspaceId?: string,
  maxAgeMs?: number,
): Promise<readonly Machine[]> {
  async function ask() {
    const params = workspaceId ? { workspace_id: workspaceId } : {};
    const { machines = [] } = await call('machine.ListMachines', params);
    return machines;
  }
  return machineLists(call, workspaceId ?? '', ask, maxAgeMs);
}

/** What a machine lets cloud agents do. Nothing when that can't be read. */
export function getMachinePolicyCached(
  { call }: Api,
  workspaceId: string,
  machineId: string,
): Promise<MachinePolicy | undefined> {
  const params = { workspace_id: workspaceId, machine_id: machineId };
  const ask = () => call('machine.GetMachinePolicy', params).catch(() => undefined);
  return policies(call, `${workspaceId}/${machineId}`, ask);
}

/** Asks again, and fails when there is no answer. What it finds serves everybody. */
export async function loadMachinePolicy(
  api: Api,
  workspaceId: string,
  machineId: string,
): Promise<MachinePolicy> {
  const params = { workspace_id: workspaceId, machine_id: machineId };
  const policy = await api.call('machine.GetMachinePolicy', params);
  rememberMachinePolicy(api, workspaceId, machineId, policy);
  return policy;
}

/** For a policy that was just changed here. The list tells of it, too. */
export function rememberMachinePolicy(
  api: Api,
  workspaceId: string,
  machineId: string,
  policy: MachinePolicy,
): void {
  void policies(api.call, `${workspaceId}/${machineId}`, async () => policy, 0);
  const listed = listMachinesCached(api, workspaceId);
  const { exec_enabled } = policy;
  async function withPolicy() {
    return (await listed).map((machine) =>
      machine.machine_id === machineId ? { ...machine, exec_enabled } : machine,
    );
  }
  void machineLists(api.call, workspaceId, withPolicy, 0);
}

/** The ids of the machines that hold a copy of the project. */
export function listReplicasCached({ call }: Api, projectId: string): Promise<ReadonlySet<string>> {
  async function ask() {
    const { replicas: copies = [] } = await call('project.ListReplicas', { project_id: projectId });
    const kept = copies.filter(({ state }) => state !== 'removed');
    return new Set(kept.map(({ machine_id }) => machine_id));
  }
  return replicas(call, projectId, ask);
}
