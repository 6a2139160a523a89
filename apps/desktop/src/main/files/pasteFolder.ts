import { randomUUID } from 'node:crypto';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Grants } from './grants.ts';

export interface PasteFolderOptions extends Pick<Grants, 'grant'> {
  /** The system's folder for temporary files. */
  temp: string;
}

export interface PasteFolder {
  /** Gives the file's path, which the app may use. */
  save: (png: Uint8Array) => Promise<string>;
  /** Removes the folder with all images. Never fails. */
  remove: () => Promise<void>;
  /** Removes what runs have left that were killed. Never fails. */
  sweep: () => Promise<void>;
}

/** The number of the app's process follows. */
const PREFIX = 'tolvenar-cloud-paste-';

/** Holds the images that the user pastes in this run, as files like any other attachment. */
export function createPasteFolder({ temp, grant }: PasteFolderOptions): PasteFolder {
  let folder: Promise<string> | null = null;

  async function make(): Promise<string> {
    const made = await mkdtemp(path.join(temp, `${PREFIX}${process.pid}-`));
    await grant(made);
    return made;
  }

  return {
    async save(png) {
      folder ??= make().catch((error: unknown) => {
        folder = null;
        throw error;
      });
      const file = path.join(await folder, `${randomUUID()}.png`);
      await writeFile(file, png, { mode: 0o600 });
      return file;
    },
    async remove() {
      try {
        if (folder) await rm(await folder, { recursive: true, force: true });
      } catch {
        // The next start tries again.
      }
    },
    async sweep() {
      const names = await readdir(temp).catch(() => []);
      const left = names.filter((name) => name.startsWith(PREFIX) && !isInUse(name));
      const removals = left.map((name) => rm(path.join(temp, name), { recursive: true }));
      await Promise.allSettled(removals);
    },
  };
}

function isInUse(name: string): boolean {
  try {
    return process.kill(Number.parseInt(name.slice(PREFIX.length), 10), 0);
  } catch (error) {
    // It runs, but belongs to somebody else.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
