import type { Project } from '@qd/contracts/project.ts';
import type { Translate } from '#kit/text/useT.ts';
import { newTaskTexts as texts } from './newTaskTexts.ts';
import { isLocalProject } from './selection/index.ts';

// Where a project comes from and where it is, in one line.

/** What this computer can do for projects that live in a folder. */
export interface StripHere {
  canLocal: boolean;
  /** Absent until it is registered. */
  deviceId?: string | null;
}

export interface ProjectSourceLine {
  text: string;
  /** Nobody knows which computer has it, and this one can't look. */
  hidden: boolean;
}

export function projectSourceLine(
  project: Project,
  here: StripHere,
  isOffline: (deviceId: string) => boolean,
  t: Translate,
): ProjectSourceLine {
  const hidden = isLocalProject(project) && !project.local_device_id && !here.canLocal;
  if (isProjectConfiguring(project)) return { text: t(texts.configuring), hidden };
  if (!cameFromComputer(project)) return { text: cloudSource(project, t), hidden };

  const { local_display_name, name } = project;
  const device = otherDeviceOf(project, here);
  const parts = [
    t(isLocalProject(project) ? texts.srcLocal : texts.srcUploaded),
    local_display_name || name,
    device && isOffline(device) && t(texts.deviceOffline),
  ];
  return { text: parts.filter(Boolean).join(' · '), hidden };
}

/** The device on which a local project is, unless it is this one. */
export function otherDeviceOf(project: Project, here: StripHere): string | undefined {
  const { local_device_id: deviceId } = project;
  const isHere = here.canLocal && deviceId === here.deviceId;
  return isLocalProject(project) && !isHere ? deviceId : undefined;
}

function cameFromComputer(project: Project): boolean {
  return isLocalProject(project) || Boolean(project.local_origin || project.cloud_attach);
}

function cloudSource({ sources = [], name = '' }: Project, t: Translate): string {
  const repositories = sources.flatMap(({ kind, repo_full_name }) =>
    kind === 'github' && repo_full_name ? [repo_full_name] : [],
  );
  return repositories.join(', ') || t(texts.createdInCloud, { name });
}

function isProjectConfiguring(project: Project): boolean {
  const { state, env_status } = project;
  const isBeingMade = state === 'creating' || state === 'initializing';
  return isBeingMade || (env_status === 'running' && !isLocalProject(project));
}
