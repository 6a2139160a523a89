import type { Machine } from '@qd/contracts/machine.ts';
import type { Project } from '@qd/contracts/project.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useProjectReplicas, useWorkspaceMachines } from '#computer/machines/index.ts';
import {
  useNewSessionPrefs,
  type NewSessionChoices,
  type SelectionContext,
} from '../selection/index.ts';
import type { PageEntry } from './usePageEntry.ts';
import { useCanRunHere, useRunsHere } from './useRunsHere.ts';

export interface PlaceOptions {
  entry: PageEntry;
  harness: string;
  /** Whether the agent's tools can run on a device, as far as that is known. */
  localExec: boolean | undefined;
  /** What the user chose last isn't all taken over yet. */
  hold: boolean;
}

/** Where the next task runs, and in which project. */
export interface Place extends NewSessionChoices {
  ctx: SelectionContext;
  machines: readonly Machine[] | undefined;
  projects: readonly Project[] | undefined;
  /** The whole task runs on this computer. */
  runsHere: boolean;
  /** The device on which the tools of a cloud task run. */
  deviceId: string | undefined;
}

export function usePlace({ entry, harness, localExec, hold }: PlaceOptions): Place {
  const { storage } = useAppServices().platform;
  const { user, workspace } = useWorkspace();
  const { data: projects } = useShellActions().projects;
  const { user_id: userId, features } = user;
  const hasDevices = features?.includes('local_exec') === true;
  const machines = useWorkspaceMachines(workspace.workspace_id, hasDevices);
  const canRunHere = useCanRunHere(harness);
  const thisDeviceId = useThisDeviceId();

  const [replicasOf, setReplicasOf] = useState<string | null>(null);
  const machineIds = useProjectReplicas(replicasOf ?? undefined, hasDevices);
  const ctx = useMemo(
    (): SelectionContext => ({
      here: { local: canRunHere, deviceId: thisDeviceId },
      features,
      machines,
      projects,
      replicas: replicasOf && machineIds ? { projectId: replicasOf, machineIds } : undefined,
      harness,
      localExec,
    }),
    [
      canRunHere,
      thisDeviceId,
      features,
      machines,
      projects,
      replicasOf,
      machineIds,
      harness,
      localExec,
    ],
  );
  const choices = useNewSessionPrefs({
    storage,
    userId,
    ctx,
    entry: entry.projectId,
    resetKey: entry.key,
    hold,
  });
  const { host, projectId } = choices.sel;
  if (projectId !== replicasOf) setReplicasOf(projectId);

  const runsHere = useRunsHere(host);
  const isDevice = !runsHere && host !== 'cloud' && host !== 'local';
  return { ...choices, ctx, machines, projects, runsHere, deviceId: isDevice ? host : undefined };
}
