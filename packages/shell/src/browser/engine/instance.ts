import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';

/** Where the first instance takes the arguments of later ones. */
export interface InstanceAddress {
  url: string;
}

const SQLITE_BUSY = 5;
const HAND_OVER_TRIES = 50;
const HAND_OVER_DELAY_MS = 100;
const ANSWER_TIMEOUT_MS = 2_000;

/**
 * Holds a folder for one process. The system itself drops the lock when the process ends, however it
 * ends, so nothing left behind can keep the app from starting.
 */
export function lockFolder(folder: string): boolean {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = new DatabaseSync(path.join(folder, 'instance.lock'));
  try {
    database.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    database.close();
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false;
    throw error;
  }
  held.add(database);
  // An address from the instance before would lead to whoever has its port now.
  rmSync(addressFile(folder), { force: true });
  return true;
}

/** Collected, a database would give its lock away. */
const held = new Set<DatabaseSync>();

export function publishAddress(folder: string, address: InstanceAddress): void {
  writeFileSync(addressFile(folder), JSON.stringify(address), { mode: 0o600 });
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
  try {
    const { url } = JSON.parse(readFileSync(addressFile(folder), 'utf8')) as InstanceAddress;
    // After a crash the address may be another program's, who need not answer.
    const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS);
    const { ok } = await fetch(url, { method: 'POST', body: JSON.stringify(argv), signal });
    return ok;
  } catch {
    return false;
  }
}

function addressFile(folder: string): string {
  return path.join(folder, 'instance.json');
}
