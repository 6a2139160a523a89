import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createGrants } from './grants.ts';
import { localRef } from './localRef.ts';

let root: string;
const at = (name: string) => path.join(root, name);

beforeEach(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-grants-')));
  await mkdir(at('project'));
  await mkdir(at('project2'));
  for (const file of ['project/a.txt', 'project2/b.txt', 'c.txt']) await writeFile(at(file), '');
});

afterEach(() => rm(root, { recursive: true }));

it('grants a folder with all that really lies in it', async () => {
  await symlink(at('project2'), at('project/way-out'), 'junction');
  await symlink(at('project'), at('way-in'), 'junction');
  const { grant, granted } = createGrants();
  await grant(at('project'));

  expect(await granted(at('project'))).toBe(at('project'));
  expect(await granted(at('way-in/a.txt'))).toBe(at('project/a.txt'));
  expect(await granted(at('project/way-out/b.txt'))).toBeNull();
  expect(await granted(at('project/missing'))).toBeNull();
  expect(await granted(at('project2/b.txt'))).toBeNull();
});

it('lets a file be used at once, while its grant is still on the way', async () => {
  const slow = Promise.withResolvers<void>();
  const find = vi.fn(realpath as (file: string) => Promise<string>);
  find.mockImplementationOnce(async (file) => {
    await slow.promise;
    return file;
  });
  const { grant, granted } = createGrants(find);
  void grant(at('c.txt'));
  grant(at('missing')).catch(() => {});
  const using = granted(at('c.txt'));
  // Longer than the file system takes for the file itself.
  setTimeout(slow.resolve, 20);
  expect(await using).toBe(at('c.txt'));
  await expect(grant(at('missing'))).rejects.toThrow('ENOENT');
});

describe('a session refers to a file', () => {
  it.each([
    { session: { exec_here: true, roots: ['~/project'] }, result: { ok: true } },
    { session: { exec_here: true, roots: ['~/project2', 7, ''] }, reason: 'outside' },
    { session: { exec_here: true, roots: ['~/missing', 'project'] }, reason: 'no_folder' },
    { session: { exec_here: true, roots: ['~'], needs_folder: true }, reason: 'no_folder' },
    { session: { exec_here: false, roots: ['~'] }, reason: 'not_here' },
    { session: null, reason: 'not_here' },
  ])('of $session: $reason', async ({ session, reason }) => {
    const { grant, granted } = createGrants();
    await grant(at('project'));
    const prepare = async () => {
      if (!session) throw new Error('HELPER_UNAVAILABLE: helper 没有在运行');
      return session;
    };
    const refer = (file: string) => localRef({ granted, prepare, home: root }, 's1', at(file));

    const expected = reason ? { ok: false, reason } : { ok: true, path: at('project/a.txt') };
    expect(await refer('project/a.txt')).toEqual(expected);
    expect(await refer('c.txt')).toEqual({ ok: false, reason: 'no_path' });
  });
});
