import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { MachinePolicy } from '@qd/contracts/machine.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { AccountFile } from '../accountFile.ts';
import { HelperFailure } from '../failure.ts';
import type { Places } from './guard.ts';
import { isWithin } from './realPath.ts';

/** The folders of projects on this computer, as the user has picked them. */
export interface Folders {
  /**
   * The real paths of a project's folders, its own first. None without that: the others only come on
   * top of it.
   */
  of: (projectId: string) => string[];
  /** Those of them that are still there. */
  existing: (projectId: string) => Promise<string[]>;
  /** The user has given it to the project already. */
  has: (projectId: string, folder: string) => boolean;
  /** Sets the project's own folder. Resolves to its real path. */
  set: (projectId: string, folder: string) => Promise<string>;
  add: (projectId: string, folder: string, sourceId: string) => Promise<void>;
  /** Forgets the added folders that their projects no longer have. Tells whether there were any. */
  keepAdded: (sourceIds: readonly string[]) => Promise<boolean>;
}

export function createFolders({ file }: { file: AccountFile }): Folders {
  const ownOf = (projectId: string) => lookUp(file.record.folders, projectId);
  const addedTo = (projectId: string) =>
    Object.values(file.record.added)
      .filter(({ project_id }) => project_id === projectId)
      .map(({ folder }) => folder);

  function foldersOf(projectId: string): string[] {
    const own = ownOf(projectId);
    return own === undefined ? [] : [...new Set([own, ...addedTo(projectId)])];
  }

  return {
    of: foldersOf,
    has: (projectId, folder) => [ownOf(projectId), ...addedTo(projectId)].includes(folder),
    async existing(projectId) {
      const folders = foldersOf(projectId);
      // A link that has taken a folder's place leads where the user has allowed nothing.
      const isThere = await Promise.all(folders.map(async (it) => (await realFolder(it)) === it));
      return isThere[0] ? folders.filter((_folder, index) => isThere[index]) : [];
    },
    async set(projectId, folder) {
      const real = await requireFolder(folder);
      await file.change(({ folders }) => ({ folders: { ...folders, [projectId]: real } }));
      return real;
    },
    add: (project_id, folder, sourceId) =>
      file.change(({ added }) => ({ added: { ...added, [sourceId]: { project_id, folder } } })),
    async keepAdded(sourceIds) {
      if (Object.keys(file.record.added).every((id) => sourceIds.includes(id))) return false;
      await file.change(({ added }) => {
        const kept = Object.entries(added).filter(([id]) => sourceIds.includes(id));
        return { added: Object.fromEntries(kept) };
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
