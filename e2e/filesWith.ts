import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect } from 'vitest';

/** Searches everything that an app and its browser have left in a folder. */
export async function filesWith(
  folder: string,
  hasSecret: (text: string) => boolean,
): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile());
  expect(files.length).toBeGreaterThan(10);
  const found = await Promise.all(
    files.map(async ({ parentPath, name }) => {
      const file = path.join(parentPath, name);
      return hasSecret(await readFile(file, 'latin1')) ? file : [];
    }),
  );
  return found.flat();
}
