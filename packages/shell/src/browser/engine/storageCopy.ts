import { cp, readFile, rename, rm } from 'node:fs/promises';
import path from 'node:path';

/** In the folder that each page has for each of its partitions. All else there is caches. */
const STORED = ['Local Storage', 'IndexedDB', 'WebStorage'];

export interface StorageCopy {
  /** Call it while no browser runs. */
  save: () => Promise<void>;
  /** Call it before anything shows in the page that has just been installed. */
  restore: () => Promise<void>;
}

/**
 * Keeps what the interface has stored. The user can uninstall the page that shows it from the window's
 * own menu, which can't be taken away, and the browser then drops all that belongs to that page.
 */
export function createStorageCopy(profile: string): StorageCopy {
  const storage = path.join(profile, 'Default/Storage/ext');
  const copy = path.join(profile, 'storage-copy');

  return {
    async save() {
      // What there is now isn't worth the copy.
      if (await isUninstalled(profile)) return;
      const next = `${copy}.next`;
      await rm(next, { recursive: true, force: true });
      const isWanted = (file: string): boolean => {
        const [_page, _partition, kind] = path.relative(storage, file).split(path.sep);
        return kind === undefined || STORED.includes(kind);
      };
      await cp(storage, next, { recursive: true, filter: isWanted });
      await rm(copy, { recursive: true, force: true });
      await rename(next, copy);
    },
    restore: () => cp(copy, storage, { recursive: true }),
  };
}

/** The browser has noted to clear away after a page when it starts next. */
async function isUninstalled(profile: string): Promise<boolean> {
  const text = await readFile(path.join(profile, 'Default/Preferences'), 'utf8');
  const { storage_partitions: partitions } = JSON.parse(text) as {
    storage_partitions?: { should_garbage_collect?: boolean };
  };
  return partitions?.should_garbage_collect === true;
}
