import { mkdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';
import { replaceFile } from '../../replaceFile.ts';

/** What the instance that holds a folder tells later ones. */
export interface InstanceNote {
  /** Takes their arguments. Null: it is ending and takes none. */
  url: string | null;
}

/** Another instance holds the folder and hangs. */
export class NoAnswerError extends Error {
  override name = 'NoAnswerError';

  constructor(options?: ErrorOptions) {
    super('The app is open but gives no answer. End it first.', options);
  }
}

const SQLITE_BUSY = 5;
const SQLITE_NOTADB = 26;
const LOCK_DELAY_MS = 50;
/** Longer than the app may take to quit. */
const ENDING_TIMEOUT_MS = 20_000;
const HAND_OVER_TIMEOUT_MS = 5_000;
const HAND_OVER_DELAY_MS = 100;

/**
 * Holds a folder for one process. The system itself drops the lock when the process ends, however it
 * ends, so nothing left behind can keep the app from starting. An instance that is ending is waited
 * for: who quits the app and opens it again at once wants it open.
 */
export function lockFolder(folder: string): boolean {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = path.join(folder, 'instance.lock');
  const database = new DatabaseSync(file, { timeout: LOCK_DELAY_MS });
  const endMs = performance.now() + ENDING_TIMEOUT_MS;
  while (!takeLock(database, file)) {
    if (readNote(folder)?.url === null && performance.now() < endMs) continue;
    database.close();
    return false;
  }
  held.add(database);
  // An address from the instance before would lead to whoever has its port now.
  rmSync(noteFile(folder), { force: true });
  return true;
}

function takeLock(database: DatabaseSync, file: string): boolean {
  try {
    database.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    const { errcode } = error as { errcode?: number };
    if (errcode === SQLITE_BUSY) return false;
    if (errcode === SQLITE_NOTADB) {
      // Another program, or a disk that failed, has written to it. Nobody holds it, else it were busy.
      truncateSync(file);
      return takeLock(database, file);
    }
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
  replaceFile(`${file}.tmp`, file);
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
  const endMs = performance.now() + HAND_OVER_TIMEOUT_MS;
  while (performance.now() < endMs) {
    if (await tellInstance(folder, argv)) return;
    await delay(HAND_OVER_DELAY_MS);
  }
  throw new NoAnswerError();
}

/** False while no instance takes any arguments. Fails when one hangs. */
export async function tellInstance(folder: string, argv: readonly string[]): Promise<boolean> {
  const url = readNote(folder)?.url;
  if (!url) return false;
  try {
    const signal = AbortSignal.timeout(HAND_OVER_TIMEOUT_MS);
    const { ok } = await fetch(url, { method: 'POST', body: JSON.stringify(argv), signal });
    return ok;
  } catch (cause) {
    // Told again and again, it would do everything as often once it goes on.
    if ((cause as Error).name === 'TimeoutError') throw new NoAnswerError({ cause });
    return false;
  }
}

function noteFile(folder: string): string {
  return path.join(folder, 'instance.json');
}
