import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';

export interface TarLimits {
  files: number;
  fileBytes: number;
  totalBytes: number;
}

/** The archive holds what nobody may bring in here. */
export class RefusedArchive extends Error {
  override name = 'RefusedArchive';
}

const BLOCK_BYTES = 512;
const FILE_TYPES: ReadonlySet<string> = new Set(['0', '\0']);
const FOLDER_TYPE = '5';

/**
 * Unpacks an archive that somebody else made into a folder of its own; returns the files' names.
 * Nothing is written outside the folder, no link is made, and nothing that Git would obey.
 */
export async function untar(
  bytes: AsyncIterable<Uint8Array>,
  folder: string,
  limits: TarLimits,
): Promise<string[]> {
  const source = bytes[Symbol.asyncIterator]();
  let rest: Uint8Array = new Uint8Array();

  async function take(length: number): Promise<Buffer> {
    const parts: Uint8Array[] = [];
    for (let missing = length; missing > 0;) {
      if (rest.length === 0) {
        const next = await source.next();
        if (next.done) throw new Error('The archive ends too early');
        rest = next.value;
      }
      const part = rest.subarray(0, missing);
      parts.push(part);
      rest = rest.subarray(part.length);
      missing -= part.length;
    }
    return Buffer.concat(parts, length);
  }

  const names = new Set<string>();
  const folders = new Set<string>();
  let totalBytes = 0;
  for (;;) {
    const header = await take(BLOCK_BYTES);
    if (header.every((byte) => byte === 0)) break;
    const { name, size, type } = readHeader(header);
    if (type === FOLDER_TYPE) continue;
    if (!FILE_TYPES.has(type)) throw new RefusedArchive(`link: ${name}`);
    if (!isSafeName(name)) throw new RefusedArchive(`path: ${name}`);
    totalBytes += size;
    names.add(name);
    if (size > limits.fileBytes) throw new RefusedArchive(`file size: ${name}`);
    if (totalBytes > limits.totalBytes) throw new RefusedArchive('total size');
    if (names.size > limits.files) throw new RefusedArchive('number of files');

    const content = await take(size);
    await take((BLOCK_BYTES - (size % BLOCK_BYTES)) % BLOCK_BYTES);
    const target = path.join(folder, name);
    const home = path.dirname(target);
    if (!folders.has(home)) await mkdir(home, { recursive: true });
    folders.add(home);
    await writeFile(target, content);
  }
  // Only whoever reads to the end learns that the compressed data was whole.
  while (!(await source.next()).done);
  return [...names];
}

/** Whether a name from outside leads to a place below the folder that it is put into. */
export function isSafeName(name: string): boolean {
  const parts = name.split(/[/\\]/);
  const isPlain = parts.every((part) => !['', '.', '..', '.git'].includes(part.toLowerCase()));
  return isPlain && !path.isAbsolute(name) && !/\0|^[a-z]:/i.test(name);
}

function readHeader(header: Buffer): { name: string; size: number; type: string } {
  const sum = header.reduce((total, byte, at) => total + (at >= 148 && at < 156 ? 32 : byte), 0);
  if (readNumber(header, 148, 8) !== sum) throw new Error('The archive is damaged');
  const prefix = readText(header, 345, 155);
  const name = readText(header, 0, 100);
  return {
    name: prefix ? `${prefix}/${name}` : name,
    size: readNumber(header, 124, 12),
    type: header.toString('latin1', 156, 157),
  };
}

function readText(header: Buffer, start: number, length: number): string {
  return header.toString('utf8', start, start + length).replace(/\0.*$/s, '');
}

function readNumber(header: Buffer, start: number, length: number): number {
  const digits = readText(header, start, length).trim();
  if (!/^[0-7]+$/.test(digits)) throw new Error('The archive is damaged');
  return Number.parseInt(digits, 8);
}
