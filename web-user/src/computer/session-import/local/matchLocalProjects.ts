import type { LocalImportPort } from '@qd/core/platform/localImport.ts';
import type { AppServices } from '#app/appServices.ts';
import { projectsByFolder } from '#app/folderProjects.ts';
import { inBatches } from './inBatches.ts';

export interface MatchOptions {
  call: AppServices['api']['call'];
  pathHashes: LocalImportPort['pathHashes'];
  /** This computer's id at the service. */
  deviceId: string | null | undefined;
}

const NO_PROJECTS: ReadonlyMap<string, string> = new Map();

/** The projects that this computer has in these folders. None when that can't be found out. */
export async function matchLocalProjects(
  folders: readonly (string | undefined)[],
  { call, pathHashes, deviceId }: MatchOptions,
): Promise<ReadonlyMap<string, string>> {
  const wanted = [...new Set(folders.flatMap((folder) => folder || []))];
  if (wanted.length === 0 || !pathHashes || !deviceId) return NO_PROJECTS;
  try {
    const { projects = [] } = await call('project.ListProjects', {});
    const byHash = projectsByFolder(projects, deviceId);
    if (byHash.size === 0) return NO_PROJECTS;
    const matches = new Map<string, string>();
    for (const batch of inBatches(wanted)) {
      const hashes = await pathHashes(batch);
      batch.forEach((folder, index) => {
        const project = byHash.get(hashes[index] ?? '');
        if (project) matches.set(folder, project.project_id);
      });
    }
    return matches;
  } catch {
    // The sessions become chats of their own.
    return NO_PROJECTS;
  }
}
