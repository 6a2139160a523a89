import { promisify } from 'node:util';
import { zip, type AsyncZippable } from 'fflate';

const packBytes = promisify((files: AsyncZippable, done: Parameters<typeof zip>[1]) =>
  zip(files, done),
);

/** A ZIP archive of these files, by their names. */
export function packFiles(
  files: Readonly<Record<string, string | Uint8Array>>,
): Promise<Uint8Array> {
  const entries = Object.entries(files).map(([name, content]) => [
    name,
    typeof content === 'string' ? new TextEncoder().encode(content) : content,
  ]);
  return packBytes(Object.fromEntries(entries) as AsyncZippable);
}
