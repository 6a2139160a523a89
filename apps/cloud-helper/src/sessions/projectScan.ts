import path from 'node:path';
import type { FoundProject } from '@qd/contracts/machineSocket.ts';
import type { AccountRecord } from '../accountFile.ts';
import { realFolder } from '../exec/folders.ts';
import { isWithin } from '../exec/realPath.ts';
import { findSessions, SESSION_TOOLS } from './tools.ts';

const TEMPORARY = ['/tmp', '/private/tmp', '/var/folders', '/private/var/folders'];

export interface ProjectScanOptions {
  home: string;
  /** This program's own folder, where chats without a project work. */
  dataDir: string;
  /** Those that projects have here already. */
  folders: AccountRecord['folders'];
}

/** The folders in which the user has worked with agents, the latest first. */
export async function findProjects(options: ProjectScanOptions): Promise<FoundProject[]> {
  const { home, dataDir, folders } = options;
  const found = await Promise.all(SESSION_TOOLS.map((tool) => findSessions(home, tool)));
  const sessions = found.flatMap((list, index) =>
    list.map(({ cwd, file }) => ({ cwd, file, harness: SESSION_TOOLS[index]!.source })),
  );
  sessions.sort((a, b) => b.file.modifiedMs - a.file.modifiedMs);

  const realFolders = new Map<string, string | undefined>();
  const projects = new Map<string, FoundProject & { harnesses: string[] }>();
  for (const { cwd, harness } of sessions) {
    if (!cwd || !path.isAbsolute(cwd)) continue;
    if (!realFolders.has(cwd)) realFolders.set(cwd, await realFolder(cwd));
    const folder = realFolders.get(cwd);
    // A folder that holds the home folder is no project.
    if (folder === undefined || isWithin(folder, home) || isWithin(dataDir, folder)) continue;
    if (!isWithin(home, folder) && TEMPORARY.some((place) => isWithin(place, folder))) continue;

    const known = projects.get(folder);
    if (known && !known.harnesses.includes(harness)) known.harnesses.push(harness);
    if (known) continue;
    const project_id = Object.keys(folders).find((id) => folders[id] === folder);
    const name = path.basename(folder);
    projects.set(folder, { name, path: folder, harnesses: [harness], project_id });
  }
  return [...projects.values()];
}
