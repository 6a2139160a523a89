import type { Project } from '@qd/contracts/project.ts';
import { activityMs } from '../../sessions/sessionOrder.ts';
import type { SidebarModel } from '../model/sidebarModel.ts';

const MAX_PROJECTS = 20;

/** The projects whose chats are to report their state: those with the latest activity. */
export function pickSubscribedProjects(
  projects: readonly Project[],
  { pinned, all }: Pick<SidebarModel, 'pinned' | 'all'>,
): string[] {
  const ids = projects
    .filter(({ state }) => state !== 'deleted')
    .map(({ project_id }) => project_id);
  if (ids.length <= MAX_PROJECTS) return ids;

  const latest = new Map<string, number>();
  for (const sessions of [pinned, all]) {
    const found = new Set<string>();
    // The latest activity stands first, so a few sessions tell all that matters.
    for (const session of sessions) {
      const { project_id } = session;
      if (!project_id || found.has(project_id)) continue;
      found.add(project_id);
      latest.set(project_id, Math.max(activityMs(session), latest.get(project_id) ?? -Infinity));
      if (found.size === MAX_PROJECTS) break;
    }
  }
  const latestOf = (id: string) => latest.get(id) ?? -1;
  return ids.toSorted((a, b) => latestOf(b) - latestOf(a)).slice(0, MAX_PROJECTS);
}
