import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createFileLog, teeLog } from './fileLog.ts';
import { OWNER_ONLY } from '../testing/ownerOnly.ts';

let root: string;
let dir: string;
const now = () => new Date('2026-01-02T03:04:05.678Z');
const stamp = '2026-01-02T03:04:05.678Z';
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'qd-log-'));
  dir = path.join(root, 'logs');
});
afterEach(() => rm(root, { recursive: true }));

const read = (name = 'main.log') => readFile(path.join(dir, name), 'utf8');

it('writes each message as one stamped, scrubbed line and goes on in the old file', async () => {
  const first = createFileLog({ dir, now });
  first.write('[app] one\r\ntwo\nthree');
  first.write('[auth] token=abc');
  await first.flush();
  const second = createFileLog({ dir, now });
  second.write('[app] again');
  await second.flush();

  expect(await read()).toBe(
    `${stamp} [app] one ⏎ two ⏎ three\n${stamp} [auth] token=***\n${stamp} [app] again\n`,
  );
  expect((await stat(path.join(dir, 'main.log'))).mode & 0o777).toBe(OWNER_ONLY);
});

it('keeps the file below its limit and one file before it', async () => {
  // Room for two lines of 32 bytes.
  const log = createFileLog({ dir, now, maxBytes: 70 });
  for (const name of ['one', 'two', 'thr', 'fou', 'fiv']) log.write(`[a] ${name}`);
  await log.flush();
  log.write(`[a] ${'x'.repeat(100)}`);
  await log.flush();

  expect(await read('main.1.log')).toBe(`${stamp} [a] fiv\n`);
  expect(await read()).toBe(`${stamp} [a] ${'x'.repeat(100)}\n`);
});

it('loses no line that comes while it writes', async () => {
  const log = createFileLog({ dir, now });
  for (let turn = 0; turn < 20; turn += 1) {
    log.write('[a]');
    await new Promise(setImmediate);
  }
  await log.flush();
  expect(await read()).toBe(`${stamp} [a]\n`.repeat(20));
});

it('gives up after a failed write and says so once', async () => {
  const print = vi.spyOn(console, 'error').mockReturnValue();
  await writeFile(dir, 'a file where the folder should be');
  const log = createFileLog({ dir });
  log.write('1');
  await log.flush();
  log.write('2');
  await log.flush();
  expect(print.mock.calls).toEqual([['[log] 诊断日志写不了，本次运行不再写入：EEXIST']]);
});

it('shows the host’s log on standard error, scrubbed and whole', () => {
  const print = vi.spyOn(console, 'error').mockReturnValue();
  const write = vi.fn();
  const message = `[app] token=abc ${'x'.repeat(3000)}`;
  teeLog(write)(message);
  expect(print).toHaveBeenCalledWith(`[app] token=*** ${'x'.repeat(3000)}`);
  expect(write).toHaveBeenCalledWith(message);
});
