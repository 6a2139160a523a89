import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { findEngine } from '@qd/shell/browser/engine/findBrowser.ts';
import { isolatedApp } from '@qd/shell/browser/engine/isolatedApp.ts';
import { startEngine } from '@qd/shell/browser/engine/engine.ts';
import { startLoopback } from '@qd/shell/browser/network/loopback.ts';
import { textsIn } from '@qd/shell/browser/texts.ts';
import { startShellApp } from './shell-app/start.ts';

// Disks, locks and browsers that really fail. What the app says of it, it says in a box of the
// desktop's, which here only writes the text down.

const PROGRAM = path.join(import.meta.dirname, 'shell-app/main.ts');

let folder: string;
let env: NodeJS.ProcessEnv;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-failures-'));
  await mkdir(path.join(folder, 'tools'));
  await writeProgram('tools/zenity', `for text; do :; done; echo "\${text#--text=}" >> "$SAID"`);
  env = {
    ...process.env,
    ...{ LC_ALL: 'en_US.UTF-8', LANGUAGE: '' },
    PATH: `${path.join(folder, 'tools')}:${process.env.PATH}`,
    SAID: path.join(folder, 'said'),
  };
});
afterEach(() => rm(path.join(folder, 'said'), { force: true }));
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));

async function writeProgram(name: string, script: string): Promise<string> {
  const file = path.join(folder, name);
  await writeFile(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return file;
}

/** Others have no such box to put in the place of the desktop's, nor these signals. */
const onLinux = it.runIf(process.platform === 'linux');
const said = () => readFile(path.join(folder, 'said'), 'utf8');

/** Runs a program with a disk of its own in place of a folder. */
const ON_DISK = ['--mount', '--map-root-user', 'sh', '-c'];
const MOUNT = 'mount -t tmpfs -o "$0" tmpfs "$1" && shift && exec "$@"';
const canMount = spawnSync('unshare', [...ON_DISK, MOUNT, 'ro', '/mnt', 'true']).status === 0;

it.runIf(canMount).each([
  { disk: 'size=4k', reason: 'the disk is full' },
  { disk: 'ro', reason: 'it can’t write to {folder}' },
])('says what keeps it from opening: $reason', async ({ disk, reason }) => {
  const userData = path.join(folder, 'disk');
  await mkdir(userData, { recursive: true });
  const start = [...ON_DISK, MOUNT, disk, userData, process.execPath, PROGRAM, userData];
  const { status, stderr } = spawnSync('unshare', start, { env, encoding: 'utf8' });
  const sentence = `Shell test can’t run: ${reason.replace('{folder}', userData)}.\n`;
  expect([status, stderr.includes(sentence), await said()]).toEqual([69, true, sentence]);
});

it('opens although another program has written to its lock', async () => {
  const userData = path.join(folder, 'foreign');
  await mkdir(userData);
  await writeFile(path.join(userData, 'instance.lock'), 'x'.repeat(4096));
  const app = await startShellApp({ userData, env });
  await app.stop();
});

onLinux('says that the app doesn’t respond when it hangs while it is opened again', async () => {
  const userData = path.join(folder, 'hangs');
  const hanging = await startShellApp({ userData, env });
  hanging.process.kill('SIGSTOP');
  const next = await startShellApp({ userData, env });
  expect(await next.exited).toBe(69);
  expect(await said()).toMatch(/^Shell test is open but doesn’t respond\./);
  hanging.process.kill('SIGCONT');
  await hanging.stop();
});

onLinux('says that the browser keeps crashing before it gives up', async () => {
  const userData = path.join(folder, 'crashes');
  const app = await startShellApp({ userData, env });
  const killBrowser = () => spawnSync('pkill', ['-9', '-f', `user-data-dir=${userData}/browser`]);
  app.process.on('message', killBrowser);
  killBrowser();
  expect(await app.exited).toBe(69);
  expect(await said()).toBe('Shell test can’t run: the browser that it uses keeps crashing.\n');
});

it('ends at once when it is quit before its first window is there', async () => {
  const app = isolatedApp('example.tolvenar.failures-test');
  const name = 'Quits';
  const icon = await readFile(path.join(import.meta.dirname, 'shell-app/icon.png'));
  const loopback = await startLoopback({
    ...{ name, icon },
    socketHeaders: () => null,
    onArguments: () => {},
  });
  const engine = await startEngine({
    ...{ app, title: name, windowClass: app.windowClass, loopbackPort: loopback.port },
    ...{ program: findEngine(), profile: path.join(folder, 'quits') },
    ...{ isHeadless: true, displayCentre: null, texts: textsIn('en') },
    storageName: (partition) => partition,
    mayUse: () => false,
    prepare: async () => {},
  });
  const opening = engine.open({ partition: 'persist:main', width: 800, height: 600 });
  const startedMs = performance.now();
  await Promise.all([engine.close(), expect(opening).rejects.toThrow()]);
  expect(performance.now() - startedMs).toBeLessThan(10_000);
  loopback.close();
});
