import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { MachinePolicy } from '@qd/contracts/machine.ts';
import type { AccountFile } from '../accountFile.ts';
import { HelperFailure } from '../failure.ts';
import type { Places } from './guard.ts';
import { isWithin } from './realPath.ts';

/** The folders of projects on this computer, as the user has picked them. */
export interface Folders {
  /** Those that are still there, the project's own first. */
  existing: (projectId: string) => Promise<string[]>;
  /** Sets the project's own folder. Resolves to its real path. */
  set: (projectId: string, folder: string) => Promise<string>;
  add: (projectId: string, folder: string, sourceId: string) => Promise<void>;
  /** Forgets the added folders that their projects no longer have. Tells whether there were any. */
  keepAdded: (sourceIds: readonly string[]) => Promise<boolean>;
}

export function createFolders({ file }: { file: AccountFile }): Folders {
  function save(projectId: string, change: (folders: readonly string[]) => string[]) {
    return file.change(({ folders }) => ({
      folders: { ...folders, [projectId]: [...new Set(change(folders[projectId] ?? []))] },
    }));
  }

  return {
    async existing(projectId) {
      const folders = file.record.folders[projectId] ?? [];
      // A link that has taken a folder's place leads where the user has allowed nothing.
      const isThere = await Promise.all(folders.map(async (it) => (await realFolder(it)) === it));
      return isThere[0] ? folders.filter((_folder, index) => isThere[index]) : [];
    },
    async set(projectId, folder) {
      const real = await requireFolder(folder);
      await save(projectId, ([, ...others]) => [real, ...others]);
      return real;
    },
    add: (project_id, folder, sourceId) =>
      file.change(({ folders, added }) => ({
        folders: { ...folders, [project_id]: [...(folders[project_id] ?? []), folder] },
        added: { ...added, [sourceId]: { project_id, folder } },
      })),
    async keepAdded(sourceIds) {
      const gone = Object.entries(file.record.added).filter(([id]) => !sourceIds.includes(id));
      if (gone.length === 0) return false;
      await file.change(({ folders, added }) => {
        const left = { ...folders };
        for (const [, { project_id, folder }] of gone) {
          left[project_id] = (left[project_id] ?? []).filter((other) => other !== folder);
        }
        const kept = Object.entries(added).filter(([id]) => sourceIds.includes(id));
        return { folders: left, added: Object.fromEntries(kept) };
      });
      return true;
    },
  };
}

export async function requireFolder(folder: string): Promise<string> {
  const real = path.isAbsolute(folder) ? await realFolder(folder) : undefined;
  if (real !== undefined) return real;
  throw new HelperFailure('FOLDER_UNREADABLE', '读不了这个文件夹');
}

/** Undefined when there is no folder. */
export async function realFolder(folder: string): Promise<string | undefined> {
  try {
    const real = await realpath(folder);
    return (await stat(real)).isDirectory() ? real : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Where a session may work. Undefined: the policy leaves it no place. A chat's folder is this
 * program's own, made for it, so no policy shuts the chat out of it.
 */
export function placesOf(
  folders: readonly string[],
  { exec_scope, exec_roots = [] }: MachinePolicy,
  isChat: boolean,
): Places | undefined {
  if (exec_scope === 'global')
    return folders.length > 0 ? { roots: folders, areas: null } : undefined;
  const own = exec_scope === 'custom' && !isChat ? [] : folders;
  const areas = exec_scope === 'custom' ? [...own, ...exec_roots] : own;
  const roots = folders.filter((folder) => areas.some((area) => isWithin(area, folder)));
  return roots.length > 0 ? { roots, areas } : undefined;
}
