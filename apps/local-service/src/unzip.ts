import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';

const inflate = promisify(inflateRaw);

const END = Buffer.from('PK\u0005\u0006');
const STORED = 0;
const DEFLATED = 8;

/** Reads an archive from the directory at its end. Fails when it is damaged, or holds more than that many bytes. */
export async function unzip(bytes: Buffer, maxBytes = Infinity): Promise<Map<string, Buffer>> {
  const end = bytes.lastIndexOf(END);
  let at = bytes.readUInt32LE(end + 16);
  let room = maxBytes;
  const files = new Map<string, Buffer>();
  for (let left = bytes.readUInt16LE(end + 10); left > 0; left -= 1) {
    const method = bytes.readUInt16LE(at + 10);
    const size = bytes.readUInt32LE(at + 20);
    const nameLength = bytes.readUInt16LE(at + 28);
    const restLength = bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32);
    const local = bytes.readUInt32LE(at + 42);
    const start = local + 30 + bytes.readUInt16LE(local + 26) + bytes.readUInt16LE(local + 28);
    const packed = bytes.subarray(start, start + size);
    if (method !== STORED && method !== DEFLATED) throw new Error(`Unknown compression ${method}`);
    // A small archive may unpack to more than there is memory.
    const maxOutputLength = Number.isFinite(room) ? Math.max(room, 1) : undefined;
    const content = method === STORED ? packed : await inflate(packed, { maxOutputLength });
    room -= content.length;
    if (room < 0) throw new RangeError('The archive holds too much');
    files.set(bytes.toString('utf8', at + 46, at + 46 + nameLength), content);
    at += 46 + nameLength + restLength;
  }
  return files;
}
