import { constants } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';

const CHUNK_BYTES = 256 * 1024;

/** A plain file, open for reading. It has to be closed. */
export interface OpenFile {
  handle: FileHandle;
  size: number;
}

/**
 * Opens a file at its real path. Null for one that can't be read and for anything but a file: a link
 * that has taken its place meanwhile may lead anywhere.
 */
export async function openRealFile(real: string): Promise<OpenFile | null> {
  // Without O_NONBLOCK a named pipe would wait for its writer. Windows has neither of the last two,
  // and undefined adds nothing.
  const { O_RDONLY, O_NOFOLLOW, O_NONBLOCK } = constants;
  const handle = await open(real, O_RDONLY | O_NOFOLLOW | O_NONBLOCK).catch(() => null);
  const stats = await handle?.stat();
  if (handle && stats?.isFile()) return { handle, size: stats.size };
  await handle?.close();
  return null;
}

/**
 * The file's bytes from its start, at most `maxBytes` of them. Each chunk takes the place of the one
 * before in memory, so be done with it first.
 */
export async function* readChunks(
  handle: FileHandle,
  maxBytes: number,
): AsyncGenerator<Uint8Array> {
  const buffer = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, maxBytes));
  for (let position = 0; position < maxBytes;) {
    const length = Math.min(buffer.length, maxBytes - position);
    const { bytesRead } = await handle.read(buffer, 0, length, position);
    if (bytesRead === 0) return;
    position += bytesRead;
    yield buffer.subarray(0, bytesRead);
  }
}

/** Bytes in memory, in pieces that let their progress be seen. */
export function* cutBytes(data: Uint8Array): Generator<Uint8Array> {
  for (let start = 0; start < data.length; start += CHUNK_BYTES) {
    yield data.subarray(start, start + CHUNK_BYTES);
  }
}
