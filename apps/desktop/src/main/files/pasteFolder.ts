import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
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
}

/** Holds the images that the user pastes in this run, as files like any other attachment. */
export function createPasteFolder({ temp, grant }: PasteFolderOptions): PasteFolder {
  let folder: Promise<string> | null = null;

  async function make(): Promise<string> {
    const made = await mkdtemp(path.join(temp, 'tolvenar-cloud-paste-'));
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
        // The system clears its temporary files itself, only later.
      }
    },
  };
}
