import { crc32, deflateSync } from 'node:zlib';
import type { Attachment } from '@qd/contracts/events.ts';

const WIDTH = 480;
const HEIGHT = 240;
const BACKGROUND = [246, 246, 244];
const BARS = [64, 112, 176];

/** A file that the agent made, not yet kept anywhere. */
export interface MadeFile {
  name: string;
  content_type: string;
  bytes: Buffer<ArrayBuffer>;
}

/** Draws each list of numbers as a picture and attaches it under its name. */
export function drawCharts(
  charts: Record<string, readonly number[]>,
  attach: (file: MadeFile) => Promise<string>,
): Promise<Attachment[]> {
  return Promise.all(
    Object.entries(charts).map(async ([name, values]) => {
      const bytes = drawChart(values);
      const content_type = 'image/png';
      const ref = await attach({ name, content_type, bytes });
      return { kind: 'image', ref, name, content_type, size: bytes.length };
    }),
  );
}

/** A bar chart as a PNG picture. */
export function drawChart(values: readonly number[]): Buffer<ArrayBuffer> {
  const highest = Math.max(...values);
  const slot = WIDTH / values.length;
  const rows = Buffer.alloc((WIDTH + 1) * HEIGHT);
  for (let y = 0; y < HEIGHT; y += 1) {
    for (let x = 0; x < WIDTH; x += 1) {
      const barHeight = ((values[Math.floor(x / slot)] ?? 0) / highest) * HEIGHT * 0.9;
      const isInBar = Math.abs((x % slot) - slot / 2) < slot * 0.4;
      // Each row begins with a byte that names its filter: none.
      if (isInBar && HEIGHT - y <= barHeight) rows[y * (WIDTH + 1) + 1 + x] = 1;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  // Eight bits a pixel, which name one of the palette's colours.
  header.set([8, 3], 8);
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from([...BACKGROUND, ...BARS])),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, checksum]);
}
