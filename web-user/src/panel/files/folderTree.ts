import type { ListFilesResponse, ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { createListeners } from '@qd/core/listeners.ts';

/** One folder of a project, as far as it is known. What was read stays while it is read again. */
export interface Folder {
  readonly entries?: readonly ProjectFileEntry[];
  /** It holds more than these. */
  readonly truncated?: boolean;
  /** Why the latest reading failed. */
  readonly error?: unknown;
}

/** By path; the project's own folder has the empty one. */
export type Folders = ReadonlyMap<string, Folder>;

/** Whether a path is known to be a folder. */
export function isFolder(folders: Folders, path: string): boolean {
  const parent = path.slice(0, Math.max(0, path.lastIndexOf('/')));
  const entry = folders.get(parent)?.entries?.find((each) => each.path === path);
  return entry?.type === 'dir';
}

export type FolderTree = ReturnType<typeof createFolderTree>;

/** The folders of a project, each read when it is first asked for. */
export function createFolderTree(list: (path: string) => Promise<ListFilesResponse>) {
  const changes = createListeners<void>();
  const readings = new Map<string, Promise<void>>();
  let folders: Folders = new Map();

  function set(path: string, folder: Folder): void {
    folders = new Map(folders).set(path, folder);
    changes.emit();
  }

  async function read(path: string): Promise<void> {
    // Settles after `readings` knows it: only the latest reading of a folder counts.
    const isLatest = () => readings.get(path) === reading;
    const reading = list(path).then(
      ({ entries, truncated }) => {
        if (isLatest()) set(path, { entries, truncated });
      },
      (error: unknown) => {
        if (isLatest()) set(path, { ...folders.get(path), error });
      },
    );
    readings.set(path, reading);
    if (!folders.has(path)) set(path, {});
    await reading;
  }

  return {
    getState: () => folders,
    subscribe: changes.add,
    /** Reads the folder unless that has been done. Settles when it has, however it went. */
    load: (path: string): Promise<void> => readings.get(path) ?? read(path),
    isRead: (path: string): boolean => readings.has(path),
    /** Reads these folders again in their place, and the others when they are next asked for. */
    refresh(paths: Iterable<string>): void {
      readings.clear();
      for (const path of paths) void read(path);
    },
  };
}
