import { crc32, deflateRawSync } from 'node:zlib';

const VERSION = 20;
/** Names are UTF-8. */
const FLAGS = 0x800;
const DEFLATED = 8;
/** The first of January 1980, the earliest that the format knows: archives of the same content are equal. */
const DATE = 0x21;

/** A ZIP archive of these files, by their names. */
export function zip(files: Readonly<Record<string, string | Buffer>>): Buffer<ArrayBuffer> {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [file, bytes] of Object.entries(files)) {
    const name = Buffer.from(file);
    const content = typeof bytes === 'string' ? Buffer.from(bytes) : bytes;
    const packed = deflateRawSync(content);
    const facts = factsOf(content, packed, name);
    const entry = Buffer.concat([words(0x04034b50), halves(VERSION), facts, name, packed]);
    entries.push(entry);
    // Comment, disk, inner and outer attributes are empty.
    const place = [halves(0, 0, 0), words(0, offset), name];
    directory.push(Buffer.concat([words(0x02014b50), halves(VERSION, VERSION), facts, ...place]));
    offset += entry.length;
  }
  const size = Buffer.concat(directory).length;
  const counts = halves(0, 0, entries.length, entries.length);
  return Buffer.concat([
    ...entries,
    ...directory,
    ...[words(0x06054b50), counts, words(size, offset), halves(0)],
  ]);
}

/** What both headers of a file tell. */
function factsOf(content: Buffer, packed: Buffer, name: Buffer): Buffer {
  return Buffer.concat([
    halves(FLAGS, DEFLATED, 0, DATE),
    words(crc32(content), packed.length, content.length),
    halves(name.length, 0),
  ]);
}

function halves(...numbers: number[]): Buffer {
  return Buffer.from(Uint16Array.from(numbers).buffer);
}

function words(...numbers: number[]): Buffer {
  return Buffer.from(Uint32Array.from(numbers).buffer);
}
