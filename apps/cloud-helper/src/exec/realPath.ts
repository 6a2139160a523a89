import { constants } from 'node:fs';
import { readlink, realpath } from 'node:fs/promises';
import path from 'node:path';

/**
 * Opens a file at its real path: not a link that has taken its place meanwhile, and without waiting
 * for whoever writes to a pipe.
 */
export const READ_REAL = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK;

/**
 * Where a path really leads. The last parts need not exist yet: what is made there would follow the
 * links before them, and also a link to a missing file.
 */
export async function realPathOf(target: string): Promise<string> {
  try {
    return await realpath(target);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
  const folder = path.dirname(target);
  if (folder === target) return target;
  const link = await readlink(target).catch(() => undefined);
  const realFolder = await realPathOf(folder);
  if (link !== undefined) return realPathOf(path.resolve(realFolder, link));
  return path.join(realFolder, path.basename(target));
}

/** Where the last part of a path itself lies, and where it leads when that is a link. */
export async function waysOf(target: string): Promise<[own: string, real: string]> {
  const folder = await realPathOf(path.dirname(target));
  return [path.join(folder, path.basename(target)), await realPathOf(target)];
}

export function isWithin(folder: string, target: string): boolean {
  const way = path.relative(folder, target);
  return way === '' || !(way === '..' || way.startsWith(`..${path.sep}`) || path.isAbsolute(way));
}

export function isMissing(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === 'ENOENT' || code === 'ENOTDIR';
}
