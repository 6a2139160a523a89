import path from 'node:path';
import type { Agent } from '../agent/agent.ts';
import type { Uploads } from '../http/uploads.ts';
import type { OperationHandlers } from '../operation.ts';
import type { Previews } from '../preview/index.ts';
import { createRemotes } from '../remotes.ts';
import { accountHandlers } from './account.ts';
import { assistantModelHandlers } from './assistantModels.ts';
import { catalogHandlers } from './catalog.ts';
import { configHandlers } from './config.ts';
import { connectorHandlers } from './connectors.ts';
import { deviceHandlers } from './devices.ts';
import { environmentHandlers } from './environments.ts';
import { fileHandlers } from './files.ts';
import { historyHandlers } from './history.ts';
import { importHandlers } from './imports.ts';
import { machineHandlers, type MachineHandlersOptions } from './machines.ts';
import { modelConfigHandlers } from './modelConfig.ts';
import { modelKeyHandlers } from './modelKeys.ts';
import { modelSwitchHandlers } from './modelSwitch.ts';
import { notificationHandlers } from './notifications.ts';
import { pluginHandlers } from './plugins.ts';
import { projectExportHandlers } from './projectExport.ts';
import { projectScanHandlers, type ProjectScanOptions } from './projectScans.ts';
import { projectSourceHandlers } from './projectSources.ts';
import { projectUploadHandlers } from './projectUploads.ts';
import { projectHandlers } from './projects.ts';
import { secretHandlers } from './secrets.ts';
import { sessionControlHandlers } from './sessionControls.ts';
import { sessionMoveHandlers } from './sessionMoves.ts';
import { sessionShareHandlers } from './sessionShare.ts';
import { sessionHandlers } from './sessions.ts';
import { sidebarPrefsHandlers } from './sidebarPrefs.ts';
import { slashCommandHandlers } from './slashCommands.ts';
import { sourceHandlers } from './sources.ts';
import { subscriptionHandlers } from './subscriptions.ts';
import { syncHandlers } from './sync.ts';
import { uploadHandlers } from './uploads.ts';
import { usageHandlers } from './usage.ts';
import { workspaceHandlers } from './workspace.ts';

export interface OperationsOptions
  extends MachineHandlersOptions, Pick<ProjectScanOptions, 'tellMachine'> {
  agent: Agent;
  uploads: Uploads;
  previews: Previews;
  /** The length of pauses: 1 is lifelike, 0 leaves them out. */
  pace?: number;
  /** The new projects' folders are made in it. */
  projectsFolder: string;
}

/** What a signed-in user can call, beside the agent's own operations. */
export const createHandlers = ({
  agent,
  uploads,
  previews,
  pace,
  endMachine,
  tellMachine,
  projectsFolder,
}: OperationsOptions) => {
  const remotes = createRemotes(path.join(projectsFolder, '.remotes'));
  const projects = projectHandlers({ agent, previews, projectsFolder, remotes, uploads });
  return {
    ...accountHandlers({ agent, deleteProject: projects['project.DeleteProject']! }),
    ...workspaceHandlers,
    ...sidebarPrefsHandlers,
    ...configHandlers,
    ...catalogHandlers,
    ...modelConfigHandlers,
    ...modelKeyHandlers,
    ...subscriptionHandlers,
    ...assistantModelHandlers,
    ...connectorHandlers,
    ...deviceHandlers,
    ...syncHandlers,
    ...machineHandlers({ endMachine }),
    ...projects,
    ...projectScanHandlers({ tellMachine, createProject: projects['project.CreateProject']! }),
    ...projectUploadHandlers(uploads),
    ...projectSourceHandlers({ remotes, tellMachine }),
    ...projectExportHandlers(uploads),
    ...environmentHandlers({ pace }),
    ...secretHandlers,
    ...pluginHandlers(uploads),
    ...fileHandlers,
    ...sessionHandlers(agent),
    ...sessionMoveHandlers,
    ...sessionShareHandlers(uploads),
    ...modelSwitchHandlers(agent),
    ...sessionControlHandlers,
    ...slashCommandHandlers,
    ...historyHandlers,
    ...sourceHandlers,
    ...uploadHandlers(uploads),
    ...importHandlers({ agent, uploads, pace }),
    ...usageHandlers,
    ...notificationHandlers,
  } satisfies OperationHandlers;
};
