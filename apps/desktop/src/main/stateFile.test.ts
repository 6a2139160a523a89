import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { readJsonFile, writeJsonFile, writeStateFile } from './stateFile.ts';
import { OWNER_ONLY } from './testing/ownerOnly.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-state-'));
});
afterEach(() => rm(folder, { recursive: true }));

it('keeps the last of several writes, whole and for the owner alone', async () => {
  const file = path.join(folder, 'new', 'prefs.json');
  await Promise.all([1, 2, 3].map((version) => writeJsonFile(file, { version })));

  expect(await readFile(file, 'utf8')).toBe('{"version":3}\n');
  expect((await stat(file)).mode & 0o777).toBe(OWNER_ONLY);
  expect(await readdir(path.dirname(file))).toEqual(['prefs.json']);
});

it('writes on after a failed write', async () => {
  const file = path.join(folder, 'blocked', 'prefs.json');
  await writeFile(path.dirname(file), 'a file where the folder should be');
  const failed = writeStateFile(file, 'first');
  await expect(failed).rejects.toThrow();

  await rm(path.dirname(file));
  await writeStateFile(file, 'second');
  expect(await readFile(file, 'utf8')).toBe('second');
});

it('reads a missing or broken file as absent', async () => {
  const file = path.join(folder, 'prefs.json');
  expect(await readJsonFile(file)).toBeUndefined();
  await writeFile(file, '{"version":');
  expect(await readJsonFile(file)).toBeUndefined();
});
