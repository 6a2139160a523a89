import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

/** All that stands in the files of a folder and below. */
export function textOfFiles(folder: string): string {
  return readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(path.join(entry.parentPath, entry.name), 'utf8'))
    .join('\n');
}
