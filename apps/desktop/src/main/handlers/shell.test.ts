import { chmod, mkdir, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell, type FakeShell } from '@qd/shell/testing/fakeShell.ts';
import type { FakeWindow } from '@qd/shell/testing/fakeWindow.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createGrants, type Grants } from '../files/grants.ts';
import { shellHandlers } from './shell.ts';

let root: string;
let shell: FakeShell;
let window: FakeWindow;
let grants: Grants;
const at = (name: string) => path.join(root, name);
const start = (platform?: NodeJS.Platform) =>
  shellHandlers({ ...shell, grants, dialogParent: async () => window, platform });

beforeEach(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-files-')));
  shell = createFakeShell();
  await shell.app.whenReady();
  window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  grants = createGrants();
});

afterEach(() => rm(root, { recursive: true }));

it('opens links of the web and mail, and no others', async () => {
  const { 'shell:openExternal': open } = start();
  await open({ url: 'https://example.test/' });
  await expect(open({ url: 'file:///etc/passwd' })).rejects.toThrow(
    '只能打开 http(s) 和 mailto 链接',
  );
  expect(shell.calls).not.toContain('openExternal file:///etc/passwd');
});

describe('opening files', () => {
  beforeEach(async () => {
    await mkdir(at('project'));
    for (const name of ['notes.MD', '.env', 'Makefile', 'run.js', 'photo.png', 'setup']) {
      await writeFile(at(`project/${name}`), '');
    }
    await writeFile(at('secret.txt'), '');
    await grants.grant(at('project'));
  });

  it.each(['notes.MD', '.env', 'Makefile', 'run.js'])('edits %s', async (name) => {
    await start('linux')['shell:openInEditor']({ path: at(`project/${name}`) });
    expect(shell.calls).toContain(`openFile ${at(`project/${name}`)}`);
  });

  it.each(['project/photo.png', 'project/setup', 'project'])('edits no %s', async (name) => {
    const opening = start('linux')['shell:openInEditor']({ path: at(name) });
    await expect(opening).rejects.toThrow('只能用编辑器打开文本或代码文件');
  });

  it('leaves alone what the user has not shown to the app', async () => {
    const { 'shell:openInEditor': edit, 'shell:revealInFinder': reveal } = start();
    await expect(edit({ path: at('secret.txt') })).rejects.toThrow('路径不在已授权的文件夹内');
    await expect(reveal({ path: at('secret.txt') })).rejects.toThrow('路径不在已授权的文件夹内');
    expect(shell.calls).toEqual(['openWindow']);
  });

  it('shows scripts on Windows, whose default program would run them', async () => {
    await writeFile(at('notepad.exe'), `#!/bin/sh\necho "$1" > ${at('opened')}\n`);
    await chmod(at('notepad.exe'), 0o700);
    vi.stubEnv('SystemRoot', root);
    await start('win32')['shell:openInEditor']({ path: at('project/run.js') });
    await vi.waitFor(async () => {
      expect(await readFile(at('opened'), 'utf8')).toBe(`${at('project/run.js')}\n`);
    });
    expect(shell.calls).toEqual(['openWindow']);
  });
});

it('lets the page use a picked folder by the time it hears of it', async () => {
  const { 'dialog:pickFolder': pick } = start();
  const picking = pick(undefined);
  await Promise.resolve();
  window.folderRequests[0]!.choose(root);
  expect(await picking).toBe(root);
  expect(await grants.granted(root)).toBe(root);
});

it('takes only the first button for a yes', async () => {
  const { 'dialog:confirm': confirm } = start();
  const first = confirm({ message: 'Sure?' });
  const second = confirm({ message: 'Sure?' });
  await Promise.resolve();
  expect(window.questions[0]).toMatchObject({
    message: 'Sure?',
    buttons: ['确定', '取消'],
    defaultButton: 1,
    cancelButton: 1,
  });
  window.questions[0]!.press(1);
  window.questions[0]!.press(0);
  expect([await first, await second]).toEqual([false, true]);
});

it('can’t ask without a main window', async () => {
  const handlers = shellHandlers({ ...shell, grants, dialogParent: async () => null });
  await expect(handlers['dialog:confirm']({ message: '' })).rejects.toThrow('主窗口不存在');
  await expect(handlers['dialog:pickFolder'](undefined)).rejects.toThrow('主窗口不存在');
});
