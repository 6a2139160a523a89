import { describe, expect, it } from 'vitest';
import { readCshareManifest } from './readCshareManifest.ts';

interface Entry {
  name?: string;
  content: string;
  /** As the archive names it: 0 for stored, 8 for deflated. */
  method?: number;
}

/** A ZIP archive. Its local headers have an extra field that the directory doesn't. */
async function zip(entries: readonly Entry[], comment = ''): Promise<Blob> {
  const locals: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  for (const { name = 'manifest.json', content: text, method = 8 } of entries) {
    const data = method === 8 ? await deflate(text) : new Blob([text]);
    const { length } = name;
    const common = { 10: method, 20: data.size, 28: length, 32: 2, 42: offset };
    locals.push(record(30, 0x04034b50, { 26: length, 28: 4 }), name, new Uint8Array(4), data);
    directory.push(record(46, 0x02014b50, common), name, new Uint8Array(2));
    offset += 34 + length + data.size;
  }
  const { size } = new Blob(directory);
  const end = record(22, 0x06054b50, { 10: entries.length, 12: size, 16: offset });
  return new Blob([...locals, ...directory, end, comment]);
}

/** Numbers by their places, in four bytes each: whatever follows a shorter one is zero here. */
function record(
  size: number,
  signature: number,
  fields: Record<number, number>,
): DataView<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(size + 2));
  view.setUint32(0, signature, true);
  for (const [place, value] of Object.entries(fields)) view.setUint32(Number(place), value, true);
  return new DataView(view.buffer.slice(0, size));
}

function deflate(text: string): Promise<Blob> {
  const stream = new Blob([text]).stream().pipeThrough(new CompressionStream('deflate-raw'));
  return new Response(stream).blob();
}

const content = '{"title":"Tea"}';

it('keeps what makes sense of a manifest', async () => {
  const manifest = {
    ...{ title: 'Tea', source: 'codex', version: 1, created_at: 'soon' },
    ...{ last_active_at: '2026-01-02T03:04:05Z', counts: { messages: 12.7 } },
  };
  expect(await readCshareManifest(await zip([{ content: JSON.stringify(manifest) }]))).toEqual({
    ...{ title: 'Tea', source: 'codex' },
    ...{ last_active_at: '2026-01-02T03:04:05Z', counts: { messages: 12 } },
  });
  const other = '{"source":"other","counts":{"messages":-1},"title":7}';
  expect(await readCshareManifest(await zip([{ content: other }]))).toEqual({});
});

describe('finds the manifest', () => {
  it.each([
    ['stored', zip([{ content, method: 0 }])],
    ['behind other entries', zip([{ name: 'events.jsonl', content: '{}' }, { content }])],
    ['before the longest comment', zip([{ content }], 'x'.repeat(65_535))],
  ])('%s', async (_case, archive) => {
    expect(await readCshareManifest(await archive)).toEqual({ title: 'Tea' });
  });
});

describe('has no manifest for', () => {
  const whole = zip([{ content }]);
  /** Its directory is said to be in a place that only the larger format can name. */
  async function larger(): Promise<Blob> {
    const archive = await whole;
    const elsewhere = new Uint8Array(4).fill(0xff);
    return new Blob([archive.slice(0, -6), elsewhere, archive.slice(-2)]);
  }
  it.each([
    ['an empty file', new Blob()],
    ['something else', new Blob(['PK'.repeat(50_000)])],
    ['an archive with more behind it', whole.then((it) => new Blob([it, new Uint8Array(65_558)]))],
    ['an archive of the larger format', larger()],
    ['an archive that was cut off', whole.then((it) => it.slice(20))],
    ['one in a folder', zip([{ name: 'session/manifest.json', content }])],
    ['another method', zip([{ content, method: 12 }])],
    ['a text that is no record', zip([{ content: '["Tea"]' }])],
    ['a few bytes that become many', zip([{ content: `{"title":"${'x'.repeat(300_000)}"}` }])],
  ])('%s', async (_case, archive) => {
    expect(await readCshareManifest(await archive)).toBeUndefined();
  });
});
