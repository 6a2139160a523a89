import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';

/** Another service keeps its state in the folder. */
export class FolderInUseError extends Error {
  override name = 'FolderInUseError';
  /** Where that service answers. Empty when it doesn't say. */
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
/** By then a service that starts has said where it answers, and one that ends has ended. */
const SETTLE_TRIES = 50;
const SETTLE_DELAY_MS = 100;

/**
 * Keeps a folder for one service: two would overwrite each other's state. The system drops the lock
 * with the process, however that ends.
 */
export async function lockFolder(folder: string): Promise<FolderLock> {
  mkdirSync(folder, { recursive: true });
  const addressFile = path.join(folder, 'service-url');
  const database = new DatabaseSync(path.join(folder, 'service.lock'));
  for (let triesLeft = SETTLE_TRIES; !takeLock(database); triesLeft -= 1) {
    const url = readText(addressFile);
    if (url || triesLeft === 0) {
      database.close();
      throw new FolderInUseError(folder, url);
    }
    await delay(SETTLE_DELAY_MS);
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

function takeLock(database: DatabaseSync): boolean {
  try {
    database.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false;
    database.close();
    throw error;
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
