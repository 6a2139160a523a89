import { constants } from 'node:fs';
import { access, chmod, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';

/**
 * Writes a file whole, keeping its permissions: a full disk or a crash leaves the old one. Tells
 * whether there was one.
 */
export async function writeWhole(file: string, data: Uint8Array): Promise<boolean> {
  const old = await stat(file).catch(() => undefined);
  if (old && !old.isFile())
    throw Object.assign(new Error(`${file} is no file`), { code: 'EISDIR' });
  if (old) await access(file, constants.W_OK);
  await mkdir(path.dirname(file), { recursive: true });
  const draft = path.join(path.dirname(file), `.${crypto.randomUUID()}.tmp`);
  try {
    await writeFile(draft, data, { flag: 'wx' });
    if (old) await chmod(draft, old.mode);
    await rename(draft, file);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
  return old !== undefined;
}
