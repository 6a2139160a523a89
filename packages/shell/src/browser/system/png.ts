import { inflateSync } from 'node:zlib';

export interface Pixels {
  width: number;
  height: number;
  /** Red, green, blue and alpha of each pixel, row by row. */
  rgba: Uint8Array;
}

const SIGNATURE = '89504e470d0a1a0a';
/** Bytes of a pixel by colour type: without and with transparency. */
const CHANNELS: Readonly<Record<number, number>> = { 2: 3, 6: 4 };

/** Reads the app's own icons: in colour, eight bits a channel, not interlaced. Else it throws. */
export function decodePng(file: Buffer): Pixels {
  if (file.toString('hex', 0, 8) !== SIGNATURE) throw new Error('Not a PNG image.');
  const chunks = readChunks(file);
  const header = chunks.get('IHDR');
  const data = chunks.get('IDAT');
  if (!header || !data) throw new Error('The PNG image is incomplete.');
  const [bits, colourType, , , interlaced] = header.subarray(8);
  const channels = CHANNELS[colourType!];
  if (bits !== 8 || channels === undefined || interlaced !== 0) {
    throw new Error('The PNG image is of a kind that icons are not saved in.');
  }
  const width = header.readUInt32BE(0);
  const height = header.readUInt32BE(4);
  const samples = unfilter(inflateSync(data), width * channels, height, channels);
  const rgba = new Uint8Array(width * height * 4).fill(255);
  for (let pixel = 0; pixel < width * height; pixel += 1) {
    rgba.set(samples.subarray(pixel * channels, (pixel + 1) * channels), pixel * 4);
  }
  return { width, height, rgba };
}

/** The chunks by name; image data may be spread over several. */
function readChunks(file: Buffer): Map<string, Buffer> {
  const chunks = new Map<string, Buffer>();
  for (let start = 8; start + 12 <= file.length;) {
    const length = file.readUInt32BE(start);
    const name = file.toString('latin1', start + 4, start + 8);
    const content = file.subarray(start + 8, start + 8 + length);
    const before = chunks.get(name);
    chunks.set(name, before ? Buffer.concat([before, content]) : content);
    start += length + 12;
  }
  return chunks;
}

/** Each row is saved as its difference from its neighbours, in a way that its first byte names. */
function unfilter(data: Buffer, rowLength: number, height: number, channels: number): Uint8Array {
  const rows = new Uint8Array(rowLength * height);
  for (let y = 0; y < height; y += 1) {
    const filter = data[y * (rowLength + 1)];
    const source = data.subarray(y * (rowLength + 1) + 1, (y + 1) * (rowLength + 1));
    const row = y * rowLength;
    for (let x = 0; x < rowLength; x += 1) {
      const left = x < channels ? 0 : rows[row + x - channels]!;
      const up = y === 0 ? 0 : rows[row + x - rowLength]!;
      const upLeft = x < channels || y === 0 ? 0 : rows[row + x - rowLength - channels]!;
      const guesses = [0, left, up, (left + up) >> 1, paeth(left, up, upLeft)];
      rows[row + x] = source[x]! + guesses[filter!]!;
    }
  }
  return rows;
}

/** The neighbour nearest to left + up - upLeft. */
function paeth(left: number, up: number, upLeft: number): number {
  const toLeft = Math.abs(up - upLeft);
  const toUp = Math.abs(left - upLeft);
  const toUpLeft = Math.abs(left + up - 2 * upLeft);
  if (toLeft <= toUp && toLeft <= toUpLeft) return left;
  return toUp <= toUpLeft ? up : upLeft;
}
