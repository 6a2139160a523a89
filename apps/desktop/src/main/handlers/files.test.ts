/*
 * Runs the file handlers on real files in a temporary folder, with the real grants, paste folder
 * and paste watch behind them and a fake shell as the system. One test follows the facts given
 * about granted files, the other follows pasted images from the clipboard to their removal. Each
 * test gets its own root folder, which is deleted afterwards.
 */
import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createGrants } from '../files/grants.ts';
import { createPasteFolder } from '../files/pasteFolder.ts';
import { createPasteWatch } from '../files/pasteWatch.ts';
import { fakeLocalServices } from '../testing/fakeLocalServices.ts';
import { fileHandlers } from './files.ts';
import { OWNER_ONLY } from '../testing/ownerOnly.ts';

let root: string;
const at = (name: string) => path.join(root, name);

beforeEach(async () => {
  // The system's temporary folder may lie behind a symbolic link, as on macOS. With the resolved
  // path, what is granted can be compared directly with what was saved.
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-files-')));
});

afterEach(() => rm(root, { recursive: true }));

function start() {
  const { system } = createFakeShell();
  const grants = createGrants();
  const pasteFolder = createPasteFolder({ temp: root, grant: grants.grant });
  const pasteWatch = createPasteWatch();
  const handlers = fileHandlers({
    ...fakeLocalServices(),
    system,
    grants,
    pasteFolder,
    pasteWatch,
    captureScreen: async () => ({ ok: false, reason: 'failed' }),
    home: root,
  });
  return { system, grants, pasteFolder, pasteWatch, handlers };
}

it('tells of granted files in the order asked for, and leaves out all others', async () => {
  const { grants, handlers } = start();
  // With the missing one these make 41 paths, so the handler works in rounds of 16, 16 and 9. The
  // file that is not granted falls into the second round.
  const names = Array.from({ length: 40 }, (_, index) => `file${index}`);
  for (const name of names) {
    await writeFile(at(name), name);
    if (name !== 'file20') await grants.grant(at(name));
  }
  // The doubled slash shows that an answer repeats the path as it was asked for, not the resolved
  // one.
  const paths = [...names, 'missing'].map((name) => `${root}//${name}`);

  const stats = await handlers['files:stat']({ paths });
  const expected = names.filter((name) => name !== 'file20');
  expect(stats).toEqual(
    expected.map((name) => ({ path: `${root}//${name}`, size: name.length, isDir: false })),
  );
});

it('keeps pasted images to their owner, in one folder that goes at the end', async () => {
  const { system, grants, pasteFolder, pasteWatch, handlers } = start();
  const save = () => handlers['clipboard:saveImage'](undefined);
  system.clipboard = new Uint8Array([1, 2, 3]);
  // The page may ask at any time, and the user has pasted nothing.
  expect(await save()).toBeNull();

  pasteWatch.note();
  // Two saves at the same time must still share a single new folder.
  const files = (await Promise.all([save(), save()])) as string[];
  expect(await readdir(root)).toHaveLength(1);
  expect(new Set(files.map((file) => path.dirname(file))).size).toBe(1);
  expect([...(await readFile(files[0]!))]).toEqual([1, 2, 3]);
  expect((await stat(files[0]!)).mode & 0o777).toBe(OWNER_ONLY);
  expect(await grants.granted(files[1]!)).toBe(files[1]);

  // Of an app that was killed.
  const { pid } = spawnSync('true');
  // spawnSync returns after its process has ended, so this name carries the pid of a process that
  // no longer runs. The sweep takes such a folder away and leaves the one in use.
  await mkdir(at(`tolvenar-cloud-paste-${pid}-old`));
  await pasteFolder.sweep();
  expect(await readdir(root)).toEqual([path.basename(path.dirname(files[0]!))]);

  await pasteFolder.remove();
  expect(await readdir(root)).toEqual([]);
});
