import { createHash } from 'node:crypto';

/**
 * Stands for a folder of this computer where the service has to know it again: SHA-256 of its real
 * path, in hex. What a system writes in several ways gives one digest.
 */
export function localPathHash(real: string, platform = process.platform): string {
  return createHash('sha256').update(normalizeLocalPath(real, platform)).digest('hex');
}

export function normalizeLocalPath(real: string, platform: NodeJS.Platform): string {
  if (platform === 'darwin') return withoutEndSlash(real.normalize('NFC'));
  if (platform !== 'win32') return withoutEndSlash(real);
  const plain = real.replace(/^\\\\\?\\UNC\\/, '\\\\').replace(/^\\\\\?\\/, '');
  const drive = (letter: string): string => letter.toLowerCase();
  return withoutEndSlash(plain.replaceAll('\\', '/').replace(/^[A-Z]:/, drive));
}

/** The root of a drive keeps its slash, as does the root of all. */
function withoutEndSlash(path: string): string {
  return /^[A-Za-z]:\/+$/.test(path) ? path.slice(0, 3) : path.replace(/(?<=.)\/+$/s, '');
}
