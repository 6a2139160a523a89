import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import type { Folder, Folders } from './folderTree.ts';

/** One line of a tree. A folder whose content isn't there has a line that says so. */
export type TreeRow = { readonly depth: number } & (
  | { readonly kind: 'entry'; readonly entry: ProjectFileEntry; readonly isOpen?: boolean }
  | { readonly kind: 'loading'; readonly folder: string }
  /** The folder holds more than the rows above. */
  | { readonly kind: 'cut'; readonly folder: string; readonly count: number }
  | { readonly kind: 'failed'; readonly folder: string; readonly error: unknown }
);

/** What a tree shows of the folders that are open, from top to bottom. */
export function treeRows(folders: Folders, isOpen: (path: string) => boolean): TreeRow[] {
  const rows: TreeRow[] = [];

  function addFolder(path: string, depth: number): void {
    const { entries, truncated, error }: Folder = folders.get(path) ?? {};
    if (!entries) {
      rows.push(
        error === undefined
          ? { kind: 'loading', folder: path, depth }
          : { kind: 'failed', folder: path, depth, error },
      );
      return;
    }
    for (const entry of entries) {
      if (entry.type === 'file') {
        rows.push({ kind: 'entry', entry, depth });
        continue;
      }
      const opened = isOpen(entry.path);
      rows.push({ kind: 'entry', entry, depth, isOpen: opened });
      if (opened) addFolder(entry.path, depth + 1);
    }
    if (truncated) rows.push({ kind: 'cut', folder: path, depth, count: entries.length });
  }

  addFolder('', 0);
  return rows;
}

/** The folders that a path lies in, from the outermost on. */
export function foldersAbove(path: string): string[] {
  const names = path.split('/').slice(0, -1);
  return names.map((_, index) => names.slice(0, index + 1).join('/'));
}
