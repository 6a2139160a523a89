import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';

/** What the instance that holds a folder tells later ones. */
export interface InstanceNote {
  /** Takes their arguments. Null: it is ending and takes none. */
  url: string | null;
}

const SQLITE_BUSY = 5;
const LOCK_DELAY_MS = 50;
const HAND_OVER_TRIES = 50;
const HAND_OVER_DELAY_MS = 100;
const ANSWER_TIMEOUT_MS = 2_000;

/**
 * Holds a folder for one process. The system itself drops the lock when the process ends, however it
 * ends, so nothing left behind can keep the app from starting. An instance that is ending is waited
 * for: who quits the app and opens it again at once wants it open.
 */
export function lockFolder(folder: string): boolean {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = new DatabaseSync(path.join(folder, 'instance.lock'), { timeout: LOCK_DELAY_MS });
  while (!takeLock(database)) {
    if (readNote(folder)?.url === null) continue;
    database.close();
    return false;
  }
  held.add(database);
  // An address from the instance before would lead to whoever has its port now.
  rmSync(noteFile(folder), { force: true });
  return true;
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

/** Collected, a database would give its lock away. */
const held = new Set<DatabaseSync>();

export function publishNote(folder: string, note: InstanceNote): void {
  const file = noteFile(folder);
  // In place, a start that looks just then would find half a note, and take a quitting app for a running one.
  writeFileSync(`${file}.tmp`, JSON.stringify(note), { mode: 0o600 });
  renameSync(`${file}.tmp`, file);
}

/** Null while there is none. */
function readNote(folder: string): InstanceNote | null {
  try {
    return JSON.parse(readFileSync(noteFile(folder), 'utf8')) as InstanceNote;
  } catch {
    return null;
  }
}

/** Gives this process's arguments to the instance that holds the folder. It may only just start. */
export async function handOverArguments(folder: string, argv: readonly string[]): Promise<void> {
  for (let attempt = 0; attempt < HAND_OVER_TRIES; attempt += 1) {
    if (await tellInstance(folder, argv)) return;
    await delay(HAND_OVER_DELAY_MS);
  }
}

/** False while no instance takes any arguments. */
export async function tellInstance(folder: string, argv: readonly string[]): Promise<boolean> {
  const url = readNote(folder)?.url;
  if (!url) return false;
  try {
    // After a crash the address may be another program's, who need not answer.
    const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS);
    const { ok } = await fetch(url, { method: 'POST', body: JSON.stringify(argv), signal });
    return ok;
  } catch {
    return false;
  }
}

function noteFile(folder: string): string {
  return path.join(folder, 'instance.json');
}
