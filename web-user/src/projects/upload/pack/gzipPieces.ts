import type { UploadFile } from '../readFolder.ts';
import { UnreadableFileError } from './chosenFileErrors.ts';
import { TAR_END, tarEntry } from './tar.ts';

const READ_AHEAD_FILES = 16;
const READ_AHEAD_BYTES = 16 * 1024 * 1024;

/** The files' archive, compressed and cut. Each piece but the last has the given length. */
export async function* gzipPieces(
  files: readonly UploadFile[],
  pieceBytes: number,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const compressed = streamOf(tarBlocks(files)).pipeThrough(new CompressionStream('gzip'));
  const reader = compressed.getReader();
  let piece: Uint8Array<ArrayBuffer> = new Uint8Array(pieceBytes);
  let filled = 0;

  for (;;) {
    const { done, value } = await reader.read();
    if (done) break;
    for (let rest = value; rest.length > 0;) {
      const part = rest.subarray(0, pieceBytes - filled);
      piece.set(part, filled);
      filled += part.length;
      rest = rest.subarray(part.length);
      if (filled === pieceBytes) {
        yield piece;
        piece = new Uint8Array(pieceBytes);
        filled = 0;
      }
    }
  }
  if (filled > 0) yield piece.slice(0, filled);
}

async function* tarBlocks(files: readonly UploadFile[]): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for await (const { path, file, data } of readInOrder(files)) {
    yield tarEntry(path, file.lastModified, data);
  }
  yield TAR_END;
}

type ReadFile = UploadFile & { data: Uint8Array };

/**
 * Reads some files at once: small ones take longer to open than to read. Large ones come one by one,
 * so that they don't fill the memory.
 */
async function* readInOrder(files: readonly UploadFile[]): AsyncGenerator<ReadFile> {
  const reading: Promise<ReadFile>[] = [];
  let bytesAhead = 0;
  let next = 0;

  function hasRoom({ file }: UploadFile): boolean {
    if (reading.length === 0) return true;
    return reading.length < READ_AHEAD_FILES && bytesAhead + file.size <= READ_AHEAD_BYTES;
  }

  for (;;) {
    for (let entry = files[next]; entry && hasRoom(entry); entry = files[next]) {
      const read = readFile(entry);
      // The first failure ends it all, and nobody waits for the others then.
      read.catch(() => undefined);
      reading.push(read);
      bytesAhead += entry.file.size;
      next += 1;
    }
    const read = await reading.shift();
    if (!read) return;
    bytesAhead -= read.file.size;
    yield read;
  }
}

async function readFile({ path, file }: UploadFile): Promise<ReadFile> {
  try {
    return { path, file, data: new Uint8Array(await file.arrayBuffer()) };
  } catch (cause) {
    // The browser doesn't say which file it can't read.
    throw new UnreadableFileError(path, { cause });
  }
}

function streamOf(
  blocks: AsyncGenerator<Uint8Array<ArrayBuffer>>,
): ReadableStream<Uint8Array<ArrayBuffer>> {
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await blocks.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
  });
}
