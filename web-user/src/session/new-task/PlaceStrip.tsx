import type { Project } from '@qd/contracts/project.ts';
import { useShellActions } from '#app/shell/index.ts';
import { SlotHost, useSlots } from '#app/slots/index.ts';
import { useWorkspace, type WorkspaceState } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { projectBlockText } from './newTaskPageTexts.ts';
import { ModeLabel, NO_PROJECT, ProjectStrip } from './ProjectStrip.tsx';
import { isLocalProject, isOnThisComputer, normaliseHost, type Host } from './selection/index.ts';
import type { Setup } from './setup/index.ts';

const RUN_LOCATION_SLOT = 'composer.newTaskRunLocation';

export interface PlaceStripProps {
  setup: Setup;
  project: Project | undefined;
}

/** The next task's project, and where it runs if a feature lets the user choose that. */
export function PlaceStrip({ setup, project }: PlaceStripProps) {
  const t = useT();
  const { place } = setup;
  const { projects, sel, folderOptions, pickFolder, machines, deviceId, runsHere } = place;
  const { openNewProject } = useShellActions();
  const device = machines?.find(({ machine_id }) => machine_id === deviceId);
  const hasSlot = useSlots(RUN_LOCATION_SLOT).length > 0;
  const hasChoice = sel.projectId === null || project !== undefined;

  function folderReason(id: string): string | undefined {
    const option = folderOptions.find(({ projectId }) => projectId === id);
    // The one that isn't among the options is at home on no known computer.
    const blocked = option ? option.reason : 'no_device';
    const reason = projectBlockText(blocked, isOnThisComputer(place.ctx, id));
    return reason && t(reason);
  }

  return (
    <ProjectStrip
      projects={projects}
      value={sel.projectId ?? NO_PROJECT}
      onChange={(value) => pickFolder(value === NO_PROJECT ? null : value)}
      // A task that works on a computer finds its files there.
      onNewProject={() => openNewProject(runsHere || deviceId ? 'local' : 'any')}
      folderReason={folderReason}
    >
      {hasSlot && hasChoice ? (
        <RunLocation setup={setup} project={project} />
      ) : (
        <ModeLabel device={device?.name} />
      )}
    </ProjectStrip>
  );
}

function RunLocation({ setup: { values, place }, project }: PlaceStripProps) {
  const workspaceState = useWorkspace();
  const { ctx, hostOptions, pickHost } = place;
  const localOnly = project !== undefined && isLocalProject(project);

  function hostReason(host: Host): string | null {
    const own = normaliseHost(ctx, host);
    const option = hostOptions.find((offered) => offered.host === own);
    return option?.disabled ? option.reason : null;
  }

  const props = {
    projectId: project?.project_id,
    harness: values.picked.harness,
    localExec: ctx.localExec,
    workspaceId: workspaceState.workspace.workspace_id,
    localDeviceId: localOnly ? project.local_device_id : undefined,
    localOnly,
    execMachineId: values.execMachineId,
    cloudReady: isCloudReady(workspaceState),
    devices: ctx.features?.includes('local_exec') === true,
    onPickHost: pickHost,
    hostReason,
  };
  return <SlotHost name={RUN_LOCATION_SLOT} props={props} />;
}

/** The cloud server is there or on its way. */
function isCloudReady({ plan: { summary }, env }: WorkspaceState): boolean {
  if (summary) return summary.runnable === true || summary.state === 'pending';
  return env !== null && env.state !== 'deleted';
}
