import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import type { Folders, FolderTree } from './folderTree.ts';

/** How many folders are read for one search. */
const MAX_LOADS = 60;
/** How many of them at once. */
const BATCH = 6;

const byPath = new Intl.Collator();

/** The files known so far whose path holds the text, in whatever case. */
export function matchingFiles(folders: Folders, text: string): ProjectFileEntry[] {
  const wanted = text.toLowerCase();
  return [...folders.values()]
    .flatMap(({ entries = [] }) => entries)
    .filter(({ type, path }) => type === 'file' && path.toLowerCase().includes(wanted))
    .toSorted((a, b) => byPath.compare(a.path, b.path));
}

/**
 * Reads folders from the outermost on, so that a search finds what nobody has opened yet. Answers whether
 * it has read them all.
 */
export async function readAhead(tree: FolderTree, signal: AbortSignal): Promise<boolean> {
  const own = [''];
  const others: string[] = [];
  let loads = 0;
  while (!signal.aborted) {
    const batch = (own.length > 0 ? own : others).splice(0, BATCH);
    loads += batch.filter((path) => !tree.isRead(path)).length;
    if (batch.length === 0) return isWhole(tree.getState());
    if (loads > MAX_LOADS) return false;

    await Promise.all(batch.map(tree.load));
    const folders = tree.getState();
    for (const { type, path } of batch.flatMap((read) => folders.get(read)?.entries ?? [])) {
      if (type === 'dir') (HOLDS_OTHERS.test(path) ? others : own).push(path);
    }
  }
  return false;
}

function isWhole(folders: Folders): boolean {
  return [...folders.values()].every(({ entries, truncated }) => entries && !truncated);
}

/** Hidden folders and packages of others come last: thousands, of which hardly any is looked for. */
const HOLDS_OTHERS = /(^|\/)(\.|node_modules(\/|$))/;
