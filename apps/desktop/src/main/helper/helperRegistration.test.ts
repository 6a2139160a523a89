import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { helperRegistration } from './helperRegistration.ts';

it('remembers the last key', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-registration-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const memory = helperRegistration(path.join(folder, 'new', 'helper-registration'));

  expect(await memory.load()).toBeUndefined();
  await memory.save('desktop/1.0.0|device|u1');
  expect(await memory.load()).toBe('desktop/1.0.0|device|u1');
});
