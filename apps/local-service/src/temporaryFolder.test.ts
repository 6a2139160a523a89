import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { rm } from 'node:fs/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeTemporaryFolder } from './temporaryFolder.ts';

it('clears away what a killed run has left, and nothing of one that goes on', async () => {
  const { pid: dead } = spawnSync(process.execPath, ['--version']);
  const left = path.join(tmpdir(), `desktop-${dead}-test`);
  mkdirSync(path.join(left, 'browser'), { recursive: true });
  writeFileSync(path.join(left, 'browser', 'key'), '');

  const folders = [makeTemporaryFolder('desktop'), makeTemporaryFolder('local-service')];
  onTestFinished(async () => {
    await Promise.all(folders.map((folder) => rm(folder, { recursive: true })));
  });
  await vi.waitFor(() => expect(existsSync(left)).toBe(false));
  expect(folders.map((folder) => existsSync(folder))).toEqual([true, true]);
});
