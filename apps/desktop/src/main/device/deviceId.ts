import { randomUUID } from 'node:crypto';
import { access, readFile } from 'node:fs/promises';
import path from 'node:path';
import { createOrder } from '@qd/core/inOrder.ts';
import { runTool, type RunTool } from '../system/runTool.ts';
import { writeStateFile } from '../stateFile.ts';

export interface DeviceIdOptions {
  /** The user data folder. */
  dir: string;
  /** Where a first run may find the id of the former app; null when there is none. */
  readLegacy?: () => Promise<string | null>;
  newId?: () => string;
}

export interface DeviceIdStore {
  get: () => Promise<string>;
  /** From now on this computer is another device. */
  reset: () => Promise<string>;
}

/** Keeps the id by which the service knows this installation, whoever is signed in. */
export function createDeviceIdStore(options: DeviceIdOptions): DeviceIdStore {
  const { dir, readLegacy, newId = randomUUID } = options;
  const file = path.join(dir, 'device-id');
  // Says that the former app's id has been considered, which happens once.
  const marker = path.join(dir, 'device-id.swift-checked');
  // A reset waits for a first reading under way, which would else write over its id.
  const inOrder = createOrder();
  let known: string | null = null;

  async function read(): Promise<string> {
    const own = await readOwn();
    const isFirstRun = readLegacy !== undefined && !(await exists(marker));
    const id = own ?? (isFirstRun ? await readLegacy() : null) ?? newId();
    if (id !== own) await write(id);
    if (isFirstRun) await mark();
    return id;
  }

  /** Any other failure than a missing file passes: a new id would replace a good one. */
  async function readOwn(): Promise<string | null> {
    try {
      return deviceIdIn(await readFile(file, 'utf8'));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      throw error;
    }
  }

  function write(id: string): Promise<void> {
    return writeStateFile(file, `${id}\n`);
  }

  async function mark(): Promise<void> {
    // Without it the next run looks again, and still keeps its own id.
    await writeStateFile(marker, '1\n').catch(() => {});
  }

  return {
    get: async () => known ?? inOrder(async () => (known ??= await read())),
    reset: () =>
      inOrder(async () => {
        const id = newId();
        await write(id);
        known = id;
        await mark();
        return id;
      }),
  };
}

export interface LegacyReaderOptions {
  /** The former app's database. */
  dbPath: string;
  run?: RunTool;
}

/** Reads the device id of the former macOS app. Whatever goes wrong counts as none. */
export function createLegacyDeviceIdReader({ dbPath, run = runTool }: LegacyReaderOptions) {
  const query = "select value from meta where key='device_id'";
  return async (): Promise<string | null> => {
    try {
      const limits = { timeoutMs: 2000, maxOutputBytes: 64 * 1024 };
      return deviceIdIn(
        await run('/usr/bin/sqlite3', ['-readonly', sqliteUri(dbPath), query], limits),
      );
    } catch {
      return null;
    }
  };
}

function sqliteUri(file: string): string {
  return `file:${file.replace(/[%?#]/g, encodeURIComponent)}?mode=ro`;
}

function deviceIdIn(text: string): string | null {
  const id = text.trim();
  return /^[0-9a-f-]{36}$/.test(id) ? id : null;
}

function exists(file: string): Promise<boolean> {
  return access(file).then(
    () => true,
    () => false,
  );
}
