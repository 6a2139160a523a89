import type { SessionPackageManifest } from '@qd/contracts/sessionImport.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { isRecord } from '@qd/core/json.ts';

// A session package is a ZIP archive, and may come from anywhere. Only the pieces that lead to its
// manifest are read, each of them with a limit, and whatever is wrong means that there is no manifest.

/** What a package says of its session. Each field only when it makes sense. */
export type CshareManifest = Partial<
  Pick<SessionPackageManifest, 'title' | 'source' | 'created_at' | 'last_active_at' | 'counts'>
>;

const END_SIGNATURE = 0x06_05_4b_50;
const END_BYTES = 22;
const MAX_COMMENT_BYTES = 0xff_ff;
const ENTRY_SIGNATURE = 0x02_01_4b_50;
const ENTRY_BYTES = 46;
const LOCAL_SIGNATURE = 0x04_03_4b_50;
const LOCAL_BYTES = 30;
/** The place of a directory that only the larger archive format can tell. */
const ELSEWHERE = 0xff_ff_ff_ff;

const MAX_DIRECTORY_BYTES = 1024 * 1024;
const MAX_MANIFEST_BYTES = 256 * 1024;
const STORED = 0;
const DEFLATED = 8;
const SOURCES = ['claude_code', 'codex', 'tolvenar'] as const;

/** For the preview. The service judges the package itself. */
export async function readCshareManifest(file: Blob): Promise<CshareManifest | undefined> {
  try {
    const entry = findManifest(await readDirectory(file));
    const text = new TextDecoder().decode(await readEntry(file, entry));
    return parseCshareManifest(JSON.parse(text));
  } catch {
    return undefined;
  }
}

interface Directory {
  bytes: DataView;
  entryCount: number;
}

async function readDirectory(file: Blob): Promise<Directory> {
  const tail = await readRange(file, Math.max(0, file.size - END_BYTES - MAX_COMMENT_BYTES));
  let at = tail.byteLength - END_BYTES;
  while (tail.getUint32(at, true) !== END_SIGNATURE) at -= 1;

  const size = tail.getUint32(at + 12, true);
  const start = tail.getUint32(at + 16, true);
  demand(start !== ELSEWHERE && size <= MAX_DIRECTORY_BYTES && start + size <= file.size);
  return {
    bytes: await readRange(file, start, start + size),
    entryCount: tail.getUint16(at + 10, true),
  };
}

interface Entry {
  method: number;
  size: number;
  localHeaderAt: number;
}

function findManifest({ bytes, entryCount }: Directory): Entry {
  let at = 0;
  for (let count = 0; count < entryCount; count += 1) {
    demand(bytes.getUint32(at, true) === ENTRY_SIGNATURE);
    const nameBytes = bytes.getUint16(at + 28, true);
    const name = new DataView(bytes.buffer, at + ENTRY_BYTES, nameBytes);
    if (new TextDecoder().decode(name) === 'manifest.json') {
      return {
        method: bytes.getUint16(at + 10, true),
        size: bytes.getUint32(at + 20, true),
        localHeaderAt: bytes.getUint32(at + 42, true),
      };
    }
    const extraBytes = bytes.getUint16(at + 30, true) + bytes.getUint16(at + 32, true);
    at += ENTRY_BYTES + nameBytes + extraBytes;
  }
  throw new RangeError('No manifest');
}

async function readEntry(
  file: Blob,
  { method, size, localHeaderAt }: Entry,
): Promise<BufferSource> {
  demand(size <= MAX_MANIFEST_BYTES && (method === STORED || method === DEFLATED));
  const header = await readRange(file, localHeaderAt, localHeaderAt + LOCAL_BYTES);
  demand(header.getUint32(0, true) === LOCAL_SIGNATURE);
  const start =
    localHeaderAt + LOCAL_BYTES + header.getUint16(26, true) + header.getUint16(28, true);
  const data = await readRange(file, start, start + size);
  demand(data.byteLength === size);
  return method === STORED ? data : inflateManifest(data);
}

/** A few bytes may stand for gigabytes, so it stops at the limit. */
async function inflateManifest(data: DataView<ArrayBuffer>): Promise<ArrayBuffer> {
  const stream = new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
  const reader = stream.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let total = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return new Blob(pieces).arrayBuffer();
    total += value.byteLength;
    if (total > MAX_MANIFEST_BYTES) {
      await reader.cancel();
      throw new RangeError('Manifest too large');
    }
    pieces.push(value);
  }
}

function parseCshareManifest(value: unknown): CshareManifest | undefined {
  if (!isRecord(value)) return undefined;
  const { title, created_at, last_active_at } = value;
  const source = SOURCES.find((known) => known === value.source);
  const messages = isRecord(value.counts) ? value.counts.messages : undefined;
  return {
    ...(typeof title === 'string' && { title }),
    ...(source && { source }),
    ...(isTime(created_at) && { created_at }),
    ...(isTime(last_active_at) && { last_active_at }),
    ...(typeof messages === 'number' &&
      messages >= 0 &&
      Number.isFinite(messages) && { counts: { messages: Math.floor(messages) } }),
  };
}

function isTime(value: unknown): value is string {
  return typeof value === 'string' && parseTimeMs(value) !== undefined;
}

async function readRange(file: Blob, start: number, end?: number): Promise<DataView<ArrayBuffer>> {
  return new DataView(await file.slice(start, end).arrayBuffer());
}

function demand(isSound: boolean): asserts isSound {
  if (!isSound) throw new RangeError('Not a package');
}
