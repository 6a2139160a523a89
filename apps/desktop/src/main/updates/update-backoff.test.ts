/*
 * Checks the waiting time after failed updates, the key that tells packages apart, and the file
 * that carries the last record over a restart. The first two are plain functions fed with fixed
 * values, while the store works on a real temporary folder.
 */
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { backoffRemaining, createFileBackoffStore, updateKey } from './update-backoff.ts';
import { OWNER_ONLY } from '../testing/ownerOnly.ts';

const HOUR_MS = 3_600_000;

// Waits grow from 10 minutes to 24 hours. After five failures, 23 hours leave 24 - 23 = 1, while a
// sixth has no entry in the table and waits for ever.
it.each([
  { failures: 1, hours: 0, waitHours: 1 / 6, why: 'ten minutes at first' },
  { failures: 5, hours: 23, waitHours: 1, why: 'a day after the fifth' },
  { failures: 5, hours: 30, waitHours: 0, why: 'the day is over' },
  { failures: 6, hours: 900, waitHours: Infinity, why: 'nobody tries a seventh time' },
  { failures: 2, hours: -5, waitHours: 0, why: 'the clock has gone back' },
])('$failures failures, $hours h ago: $why', ({ failures, hours, waitHours }) => {
  const record = { key: 'k', failures, at: 1e12 };
  const now = 1e12 + hours * HOUR_MS;
  expect(backoffRemaining(record, 'k', now)).toBe(waitHours * HOUR_MS);
  // Failures count for their own package only, so another key may be tried at once.
  expect(backoffRemaining(record, 'other', now)).toBe(0);
});

it('names a package by its files, in whatever order', () => {
  // The entry without a checksum adds nothing, and c counts only when no file has one.
  const files = [{ sha512: 'b' }, {}, { sha512: 'a' }];
  expect(updateKey({ version: '1.0.0', files, sha512: 'c' })).toBe('1.0.0|a,b');
  expect(updateKey({ version: '1.0.0', files: [{}], sha512: 'c' })).toBe('1.0.0|c');
});

it('keeps the last record for the next start, and reads a broken file as none', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-backoff-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = path.join(folder, 'new', 'update-backoff.json');
  const store = createFileBackoffStore(file, () => {});
  expect(store.get()).toBeNull();
  // None of the writes is awaited: get answers from memory at once, and the file must still end up
  // with the last record.
  for (const failures of [1, 2, 3]) store.set({ key: 'k', failures, at: 5 });
  const last = { key: 'k', failures: 3, at: 5 };
  expect(store.get()).toEqual(last);
  await vi.waitFor(async () => expect(JSON.parse(await readFile(file, 'utf8'))).toEqual(last));
  expect((await stat(file)).mode & 0o777).toBe(OWNER_ONLY);
  // A second store on the same file stands for the next start.
  expect(createFileBackoffStore(file, () => {}).get()).toEqual(last);

  // A count below 1, JSON cut short, and valid JSON that is no record.
  for (const broken of ['{"key":"k","failures":0,"at":5}', '{"key":', 'null']) {
    await writeFile(file, broken);
    expect(createFileBackoffStore(file, () => {}).get()).toBeNull();
  }
});
