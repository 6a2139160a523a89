import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createNotifyAuth, type NotifyAuth } from './notifyAuth.ts';

let folder: string;
let file: string;
let auth: NotifyAuth;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-notify-'));
  file = path.join(folder, 'notify-auth.json');
  auth = createNotifyAuth({ file, log: () => {} });
});
afterEach(() => rm(folder, { recursive: true }));

it('learns the permission from what becomes of notifications', async () => {
  const states = (['prompted', 'failed', 'prompted', 'shown'] as const).map((signal) => {
    auth.observe(signal);
    return auth.get();
  });
  expect(states).toEqual(['granted', 'denied', 'denied', 'granted']);
  await auth.settled();
  expect(await readFile(file, 'utf8')).toBe('{"state":"granted"}\n');
});

it('remembers it, unless something newer is known by then', async () => {
  await writeFile(file, '{"state":"denied"}');
  const loading = auth.load();
  auth.observe('shown');
  await loading;
  expect(auth.get()).toBe('granted');
  await auth.settled();

  const next = createNotifyAuth({ file, log: () => {} });
  await next.load();
  expect(next.get()).toBe('granted');
});
