import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { followMachines } from './followMachines.ts';
import { getMachinePolicyCached, listMachinesCached, listReplicasCached } from './machineLists.ts';
import { isCloudVm, isRevokedMachine, offlineDeviceIds } from './machineRules.ts';
import { sessionRunLocation } from './runPlaces.ts';

/** Machines come and go while the user writes. All who follow them share the answers. */
const FOLLOW_EVERY_MS = 30_000;

/**
 * The machines of a workspace, or without one all that the user has. Unset until they are known.
 * `isFollowed`: they are kept up to date.
 */
export function useWorkspaceMachines(
  workspaceId?: string,
  isFollowed = false,
): readonly Machine[] | undefined {
  const { api, platform } = useAppServices();
  const { helper } = platform;
  const [known, setKnown] = useState<Known<readonly Machine[]>>();

  useEffect(
    () =>
      followMachines({
        list: (maxAgeMs) => listMachinesCached(api, workspaceId, maxAgeMs),
        intervalMs: isFollowed ? FOLLOW_EVERY_MS : undefined,
        // This computer may join the others only now.
        onStale: (readAgain) =>
          helper?.onEvent(({ type }) => type === 'devices.changed' && readAgain()) ?? (() => {}),
        onChange: (value) => setKnown({ key: workspaceId, value }),
      }),
    [api, helper, workspaceId, isFollowed],
  );
  return valueOf(known, workspaceId);
}

/** Whether a session can't go on because the device on which its tools work was removed. */
export function useDeviceRemoved(session: Session | undefined): boolean {
  const place = session && session.state !== 'archived' && sessionRunLocation(session);
  const machineId = place && place.mode === 'cloud' ? place.machineId : undefined;
  const machines = useWorkspaceMachines(session?.workspace_id, machineId !== undefined);
  const machine = machines?.find(({ machine_id }) => machine_id === machineId);
  return machine !== undefined && isRevokedMachine(machine);
}

const NO_POLICIES: ReadonlyMap<string, MachinePolicy> = new Map();

/** What the devices among the machines let cloud agents do, by machine. */
export function useMachinePolicies(
  workspaceId: string | undefined,
  machines: readonly Machine[] | undefined,
  enabled: boolean,
): ReadonlyMap<string, MachinePolicy> {
  const { api } = useAppServices();
  const [policies, setPolicies] = useState(NO_POLICIES);
  const devices = machines?.filter((machine) => !isCloudVm(machine)) ?? [];
  const ids = devices.map(({ machine_id }) => machine_id).join('\n');

  useEffect(() => {
    if (!enabled || !workspaceId || !ids) return undefined;
    let isGone = false;
    async function load(workspace: string): Promise<void> {
      const found = await Promise.all(
        ids
          .split('\n')
          .map(async (id) => [id, await getMachinePolicyCached(api, workspace, id)] as const),
      );
      if (!isGone) setPolicies(new Map(found.filter(hasPolicy)));
    }
    void load(workspaceId);
    return () => {
      isGone = true;
    };
  }, [api, workspaceId, ids, enabled]);
  return policies;
}

function hasPolicy(
  entry: readonly [string, MachinePolicy | undefined],
): entry is readonly [string, MachinePolicy] {
  return entry[1] !== undefined;
}

/** The machines that hold a copy of the project. Unset until they are known. */
export function useProjectReplicas(
  projectId: string | undefined,
  enabled: boolean,
): ReadonlySet<string> | undefined {
  const { api } = useAppServices();
  const [known, setKnown] = useState<Known<ReadonlySet<string>>>();

  useEffect(() => {
    if (!enabled || !projectId) return undefined;
    let isGone = false;
    listReplicasCached(api, projectId).then(
      (value) => {
        if (!isGone) setKnown({ key: projectId, value });
      },
      () => {
        // Where the copies are stays unknown, and forbids nothing.
      },
    );
    return () => {
      isGone = true;
    };
  }, [api, projectId, enabled]);
  return enabled ? valueOf(known, projectId) : undefined;
}

/** The devices that can't be reached now, asked for whenever `enabled` becomes true. */
export function useOfflineDeviceIds(enabled: boolean): ReadonlySet<string> | undefined {
  const { api } = useAppServices();
  const [ids, setIds] = useState<ReadonlySet<string>>();

  useEffect(() => {
    if (!enabled) return undefined;
    let isGone = false;
    listMachinesCached(api).then(
      (machines) => {
        if (!isGone) setIds(offlineDeviceIds(machines));
      },
      () => {
        // Nothing is marked on a guess.
      },
    );
    return () => {
      isGone = true;
    };
  }, [api, enabled]);
  return ids;
}

/** An answer with what it was asked for. */
interface Known<Value> {
  key: string | undefined;
  value: Value;
}

function valueOf<Value>(known: Known<Value> | undefined, key: string | undefined) {
  return known?.key === key ? known?.value : undefined;
}
