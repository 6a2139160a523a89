/*
 * Tests the sending of bytes against real local servers, and the address check on its own. `start`
 * builds a valid three-byte transfer, and each test replaces just the fields it is about. The
 * transfer tests cover a full body, an answer that comes before the body ends, and the ways of
 * breaking off, which must all give 0 rather than hang or throw.
 */
import type { IncomingMessage } from 'node:http';
import { expect, it, vi } from 'vitest';
import { startStore } from '../testing/transfers.ts';
import { putBytes, uploadUrlOk, type Put } from './putBytes.ts';
import { cutBytes } from './readFile.ts';

const PIECE = new Uint8Array(256 * 1024);

async function start(answer: Parameters<typeof startStore>[0]) {
  const url = await startStore(answer);
  const log: string[] = [];
  // No origin is listed, so the local server is reached through the loopback rule alone.
  const limits = { origins: [], allowLoopbackHttp: true, log: (line: string) => log.push(line) };
  const put = (fields: Partial<Put> = {}, idleTimeoutMs?: number) =>
    putBytes(
      {
        url,
        contentType: 'image/png',
        size: 3,
        chunks: [new Uint8Array(3)],
        signal: new AbortController().signal,
        ...fields,
      },
      { ...limits, idleTimeoutMs },
    );
  return { put, log };
}

async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  return Buffer.concat(await request.toArray());
}

it('sends the bytes with their type and size, and gives the status', async () => {
  const got: unknown[] = [];
  const { put } = await start(async (request, response) => {
    const { 'content-type': type, 'content-length': length } = request.headers;
    got.push([request.method, type, length, (await bodyOf(request)).equals(data)]);
    response.writeHead(201).end('kept');
  });
  // The pattern repeats every 251 bytes, a prime, so pieces cut at a power of two don't begin
  // alike and a swapped or repeated one would show.
  const data = Buffer.from(Array.from({ length: 600_000 }, (_, index) => index % 251));
  expect(await put({ size: data.length, chunks: cutBytes(data) })).toBe(201);
  // With no chunks, 0 bytes sent equals the size of 0, so the request still ends properly. The
  // comparison gives false, as an empty body isn't `data`.
  expect(await put({ size: 0, chunks: [] })).toBe(201);
  expect(got).toEqual([
    ['PUT', 'image/png', '600000', true],
    ['PUT', 'image/png', '0', false],
  ]);
});

it.each([
  { what: 'a redirection, which leads nowhere', status: 307 },
  { what: 'a refusal before the last byte', status: 413 },
])('ends with $what', async ({ status }) => {
  const { put } = await start((_request, response) => {
    response.writeHead(status, { location: 'http://127.0.0.1:9/' }).end();
  });
  // Never ends by itself, so the test can finish only if the server's answer stops the sending.
  async function* endless() {
    for (;;) yield PIECE;
  }
  expect(await put({ size: 1e12, chunks: endless() })).toBe(status);
});

it('gives 0, and waits for nothing, when the transfer breaks off', async () => {
  // Reads the body but never answers, so each transfer below has to end from this side.
  const { put, log } = await start((request) => void request.resume());
  async function* unreadable() {
    yield new Uint8Array(1);
    throw new Error('EIO');
  }
  const controller = new AbortController();
  const cancelled = put({ signal: controller.signal });
  setTimeout(() => controller.abort(), 20);

  expect(await cancelled).toBe(0);
  expect(await put({ signal: AbortSignal.abort() })).toBe(0);
  // Three bytes for a declared four: the request is destroyed, as the server would wait for the
  // fourth.
  expect(await put({ size: 4 })).toBe(0);
  expect(await put({ chunks: unreadable() })).toBe(0);
  // No header can hold this type, so making the request throws. That is logged, hence the emptied
  // log on the next line.
  expect(await put({ contentType: '图片' })).toBe(0);
  log.length = 0;
  expect(await put({}, 50)).toBe(0);
  const deadline = new AbortController();
  // Puts the deadline in the test's hands. It fires from `onSent`, after the three bytes were
  // counted, which is why the log says 3 / 3 without a wait of 60 seconds.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(deadline.signal);
  expect(await put({ timeoutMs: 60_000, onSent: () => deadline.abort() })).toBe(0);
  expect(log).toEqual([
    '[upload] 连接 0.05 秒没有进展，已中止',
    '[upload] 上传超过 60 秒仍未完成（已发 3 / 3 字节），已中止',
  ]);
});

// `true` passes under both settings, `false` under neither, and 'in development' when loopback is
// allowed. Host names are compared whole, so one that merely begins with localhost fails, and a
// path without a host doesn't parse as an address.
it.each([
  ['https://blob.test/a?sig=1', true],
  ['https://me:pw@blob.test/a', false],
  ['https://other.test/a', false],
  ['http://blob.test/a', false],
  ['http://localhost:4100/a', 'in development'],
  ['http://[::1]:4100/a', 'in development'],
  ['http://localhost.evil.test/a', false],
  ['file:///etc/passwd', false],
  ['/uploads/a', false],
])('lets bytes go to %s: %s', (url, expected) => {
  const origins = ['https://blob.test'];
  expect(uploadUrlOk(url, { origins, allowLoopbackHttp: false })).toBe(expected === true);
  expect(uploadUrlOk(url, { origins, allowLoopbackHttp: true })).toBe(expected !== false);
});
