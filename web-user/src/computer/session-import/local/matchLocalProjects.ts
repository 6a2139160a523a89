import type { Project } from '@qd/contracts/project.ts';
import type { LocalImportPort } from '@qd/core/platform/localImport.ts';
import { compareTexts } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { inBatches } from './inBatches.ts';

export interface MatchOptions {
  call: AppServices['api']['call'];
  pathHashes: LocalImportPort['pathHashes'];
  /** This computer's id at the service. */
  deviceId: string | null | undefined;
}

const NO_PROJECTS: ReadonlyMap<string, string> = new Map();
const UNUSABLE_STATES = ['creating', 'failed', 'deleted'];

/** The projects that this computer has in these folders. None when that can't be found out. */
export async function matchLocalProjects(
  folders: readonly (string | undefined)[],
  { call, pathHashes, deviceId }: MatchOptions,
): Promise<ReadonlyMap<string, string>> {
  const wanted = [...new Set(folders.flatMap((folder) => folder || []))];
  if (wanted.length === 0 || !pathHashes || !deviceId) return NO_PROJECTS;
  try {
    const { projects = [] } = await call<{ projects?: Project[] }>('project.ListProjects', {});
    const byHash = projectsByHash(projects, deviceId);
    if (byHash.size === 0) return NO_PROJECTS;
    const matches = new Map<string, string>();
    for (const batch of inBatches(wanted)) {
      const hashes = await pathHashes(batch);
      batch.forEach((folder, index) => {
        const projectId = byHash.get(hashes[index] ?? '');
        if (projectId) matches.set(folder, projectId);
      });
    }
    return matches;
  } catch {
    // The sessions become chats of their own.
    return NO_PROJECTS;
  }
}

/** Of several projects in one folder, the newest. */
function projectsByHash(
  projects: readonly Project[],
  deviceId: string,
): ReadonlyMap<string, string> {
  const oldestFirst = projects
    .filter(
      ({ run_location, local_device_id, state = '' }) =>
        run_location === 'local' &&
        local_device_id === deviceId &&
        !UNUSABLE_STATES.includes(state),
    )
    .toSorted((a, b) => compareTexts(a.created_at, b.created_at));
  return new Map(
    oldestFirst.flatMap(({ local_path_hash, project_id }) =>
      local_path_hash ? [[local_path_hash, project_id]] : [],
    ),
  );
}
