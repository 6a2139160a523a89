import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/** Another service keeps its state in the folder. */
export class FolderInUseError extends Error {
  override name = 'FolderInUseError';
  /** Where that service answers. Empty while it still starts. */
  readonly url: string;

  constructor(folder: string, url: string) {
    const place = url && ` at ${url}`;
    super(`Another local service${place} keeps its state in ${folder}. End it first.`);
    this.url = url;
  }
}

export interface FolderLock {
  /** Tells whoever wants the folder next where its service answers. */
  publish: (url: string) => void;
  release: () => void;
}

const SQLITE_BUSY = 5;

/**
 * Keeps a folder for one service: two would overwrite each other's state. The system drops the lock
 * with the process, however that ends.
 */
export function lockFolder(folder: string): FolderLock {
  mkdirSync(folder, { recursive: true });
  const addressFile = path.join(folder, 'service-url');
  const database = new DatabaseSync(path.join(folder, 'service.lock'));
  try {
    database.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    database.close();
    if ((error as { errcode?: number }).errcode !== SQLITE_BUSY) throw error;
    throw new FolderInUseError(folder, readText(addressFile));
  }
  rmSync(addressFile, { force: true });

  return {
    publish: (url) => writeFileSync(addressFile, url),
    release() {
      rmSync(addressFile, { force: true });
      database.close();
    },
  };
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
