import { describe, expect, it } from 'vitest';
import type { UploadFile } from '../readFolder.ts';
import { gzipPieces } from './gzipPieces.ts';
import { UnreadableFileError } from './chosenFileErrors.ts';
import { PathTooLongError, splitTarPath } from './tar.ts';

async function pack(
  files: Record<string, Uint8Array<ArrayBuffer>>,
  pieceBytes = 4096,
  lastModified = 1,
) {
  const entries = Object.entries(files).map(([path, content]) => ({
    path,
    file: new File([content], path, { lastModified }),
  }));
  return collect(entries, pieceBytes);
}

async function collect(files: readonly UploadFile[], pieceBytes: number) {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  for await (const piece of gzipPieces(files, pieceBytes)) pieces.push(piece);
  return pieces;
}

/** Reads an archive as any program for the format does. */
async function unpack(pieces: Uint8Array<ArrayBuffer>[]) {
  const stream = new Blob(pieces).stream().pipeThrough(new DecompressionStream('gzip'));
  const bytes = new Uint8Array(await new Response(stream).arrayBuffer());
  const files: Record<string, Uint8Array> = {};
  const times: string[] = [];
  let offset = 0;
  while (bytes[offset] !== 0) {
    const header = bytes.subarray(offset, offset + 512);
    const text = (start: number, length: number) =>
      new TextDecoder().decode(header.subarray(start, start + length)).replace(/\0.*$/s, '');
    const sum = header.reduce((total, byte, at) => total + (at >= 148 && at < 156 ? 32 : byte), 0);
    expect(Number.parseInt(text(148, 8), 8)).toBe(sum);
    expect(text(257, 6) + text(263, 2)).toBe('ustar00');
    const size = Number.parseInt(text(124, 12), 8);
    const path = [text(345, 155), text(0, 100)].filter(Boolean).join('/');
    files[path] = bytes.subarray(offset + 512, offset + 512 + size);
    times.push(text(136, 12));
    offset += 512 + Math.ceil(size / 512) * 512;
  }
  return { files, times, rest: bytes.subarray(offset) };
}

const random = (length: number) => crypto.getRandomValues(new Uint8Array(length));

it('packs files byte for byte', async () => {
  const files = {
    empty: random(0),
    'block.bin': random(512),
    '老茶树/photo.bin': random(60_001),
    [`${'deep/'.repeat(30)}far.txt`]: random(513),
    // Fills the field for its name, without an end.
    ['n'.repeat(100)]: random(1),
  };
  const unpacked = await unpack(await pack(files));
  expect(unpacked.files).toEqual(files);
  expect(unpacked.rest).toEqual(new Uint8Array(1024));
});

it('cuts the archive into equal pieces, and leaves no empty one at the end', async () => {
  const files = { 'a.bin': random(30_000) };
  const lengths = async (pieceBytes: number) =>
    (await pack(files, pieceBytes)).map((piece) => piece.length);
  const [whole = 0] = await lengths(1_000_000);
  expect(await lengths(whole)).toEqual([whole]);
  expect(await lengths(whole - 1)).toEqual([whole - 1, 1]);
});

it.each([
  { date: '2024-02-29T12:00:00Z', octal: '14570070700' },
  { date: '1969-12-30T00:00:00Z', octal: '00000000000' },
])('dates a file of $date', async ({ date, octal }) => {
  const { times } = await unpack(await pack({ a: random(0) }, 4096, Date.parse(date)));
  expect(times).toEqual([octal]);
});

it('names the file that can’t be read', async () => {
  const file = Object.assign(new File([], 'gone'), {
    arrayBuffer: () => Promise.reject(new Error('Not found')),
  });
  const packed = collect([{ path: 'src/gone', file }], 4096);
  await expect(packed).rejects.toEqual(new UnreadableFileError('src/gone'));
});

describe('splitTarPath', () => {
  const lengths = (path: string) => {
    const { prefix, name } = splitTarPath(path);
    return [prefix.length, name.length];
  };

  it.each([
    { path: 'n'.repeat(100), parts: [0, 100] },
    { path: '茶'.repeat(33), parts: [0, 99] },
    { path: `${'a'.repeat(50)}/b/${'c'.repeat(60)}`, parts: [52, 60] },
    { path: `${'a'.repeat(155)}/${'b'.repeat(100)}`, parts: [155, 100] },
  ])('finds room for $path', ({ path, parts }) => expect(lengths(path)).toEqual(parts));

  it.each([
    { path: 'n'.repeat(101), segment: 'n'.repeat(101) },
    { path: `docs/${'茶'.repeat(34)}`, segment: '茶'.repeat(34) },
    { path: `${'a'.repeat(156)}/b`, segment: 'a'.repeat(156) },
    { path: `${'a'.repeat(80)}/${'b'.repeat(80)}/${'c'.repeat(99)}`, segment: 'c'.repeat(99) },
  ])('names what to shorten in $path', ({ path, segment }) => {
    expect(() => lengths(path)).toThrow(PathTooLongError);
    expect(() => lengths(path)).toThrow(expect.objectContaining({ path, segment }));
  });
});
