import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readdir, readFile, readlink, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { BuildSettings } from '@qd/desktop/main/config.ts';
import {
  type InstalledApp,
  makeCurrent,
  refusedVersion,
  startProgram,
  tryVersion,
  versionFolder,
} from '@qd/desktop/main/updates/installedApp.ts';
import { findBrowser } from '@qd/shell/browser/engine/findBrowser.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { install, publish, writePrograms, writeRelease } from '../tools/package.ts';
import { newKeys, serveFeed } from './updateFeed.ts';

const { updateKey, signingKey } = newKeys();

let folder: string;
let feed: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-update-'));
  feed = path.join(folder, 'feed/latest');
  await mkdir(feed, { recursive: true });
});
afterEach(async () => {
  await endApp();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** The settings of a release, whose service and feed are on this machine. */
async function buildSettings(): Promise<BuildSettings> {
  const url = await serveFeed(path.join(folder, 'feed'));
  return {
    variant: '',
    isolatedUserData: '',
    updateChannel: 'latest',
    updateBase: url,
    updateKey,
    primarySite: { apiBase: url, gatewayBase: url, consoleBase: url },
    fallbackSite: null,
    blobOrigin: '',
    previewBaseDomain: 'preview.localhost',
  };
}

/** As a user does, but with a browser that shows nothing, lets the test in and tells the app's id. */
async function startApp(app: InstalledApp, ...args: string[]): Promise<ChildProcess> {
  const browser = path.join(folder, 'browser');
  const flags = '--headless=new --remote-debugging-port=0';
  const script = `#!/bin/sh\necho $PPID > "${folder}/pid"\nexec "${findBrowser()}" "$@" ${flags}\n`;
  await writeFile(browser, script, { mode: 0o755 });
  return spawn(startProgram(app), args, {
    stdio: 'ignore',
    env: {
      ...process.env,
      DISPLAY: undefined,
      WAYLAND_DISPLAY: undefined,
      DBUS_SESSION_BUS_ADDRESS: undefined,
      CHROMIUM: browser,
      HOME: folder,
      XDG_CONFIG_HOME: path.join(folder, 'config'),
      XDG_DATA_HOME: path.join(folder, 'data'),
    },
  });
}

const exitCode = (child: ChildProcess): Promise<number | null> =>
  new Promise((resolve) => child.on('exit', resolve));

/** The one that runs now: a new version is no child of this process. */
async function endApp(): Promise<void> {
  const pid = Number(await readFile(path.join(folder, 'pid'), 'utf8').catch(() => 0));
  if (!pid) return;
  const isGone = () => {
    try {
      process.kill(pid, 'SIGTERM');
      return false;
    } catch {
      return true;
    }
  };
  await vi.waitUntil(isGone, { interval: 500 });
}

/** Sends one command to the browser, or to a page of it. */
async function send(address: string, method: string, params: object): Promise<any> {
  const socket = new WebSocket(address);
  try {
    return await new Promise((resolve, reject) => {
      socket.onopen = () => socket.send(JSON.stringify({ id: 1, method, params }));
      socket.onmessage = ({ data }) => resolve(JSON.parse(data as string).result);
      socket.onclose = () => reject(new Error('The app has gone.'));
    });
  } finally {
    socket.close();
  }
}

/** Calls the host as the app's page does. */
async function invoke(channel: string): Promise<unknown> {
  const file = path.join(folder, 'config/Tolvenar Cloud/browser/DevToolsActivePort');
  const [port, browser] = (await readFile(file, 'utf8')).split('\n');
  const address = `ws://127.0.0.1:${port}`;
  const { targetInfos } = await send(address + browser, 'Target.getTargets', {});
  const page = targetInfos.find(({ url }: { url: string }) => url.startsWith('https://bundle.'));
  const { result } = await send(`${address}/devtools/page/${page.targetId}`, 'Runtime.evaluate', {
    expression: `qdDesktop.invoke('${channel}')`,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value;
}

/** The first start, with nothing compiled yet, may take minutes on a busy machine. */
const START_MS = 180_000;

const eventually = (channel: string, answer: object) =>
  vi.waitFor(async () => expect(await invoke(channel)).toMatchObject(answer), {
    ...{ interval: 200, timeout: START_MS },
  });

// Other systems have no package.
const hasPackage = process.platform === 'linux' && process.arch === 'x64';

/** An app of two versions, the second untried. Each notes its starts, and then does as the code says. */
async function installScripts(old: string, next: string) {
  const app = { root: path.join(folder, 'app'), version: '0.1.0' };
  const started = path.join(folder, 'started');
  for (const [version, code] of [
    ['0.1.0', old],
    ['0.1.1', next],
  ] as const) {
    const note = `require('node:fs').appendFileSync('${started}', '${version} ' + process.argv[2] + ';')`;
    await mkdir(path.join(versionFolder(app, version), 'app'), { recursive: true });
    await writeFile(path.join(versionFolder(app, version), 'app/index.js'), `${note}; ${code}`);
    await writePrograms(versionFolder(app, version));
  }
  tryVersion(app, '0.1.1');
  return { app, started: () => readFile(started, 'utf8') };
}

it.runIf(hasPackage).each([
  { how: 'throws', code: `throw new Error('Broken')` },
  { how: 'crashes', code: 'process.abort()' },
  { how: 'can’t run', code: '' },
  { how: 'hangs', code: 'for (;;);' },
])('goes back to the version before when a new one $how', async ({ how, code }) => {
  const { app, started } = await installScripts('', code);
  const node = path.join(versionFolder(app, '0.1.1'), 'bin/node');
  if (how === 'can’t run') await writeFile(node, 'of another system');
  // Nobody waits a minute here.
  await writeFile(path.join(folder, 'sleep'), '#!/bin/sh\nexec /bin/sleep 0.05', { mode: 0o755 });
  const env = { ...process.env, PATH: `${folder}:${process.env.PATH}` };
  for (const link of ['first', 'second']) {
    expect(await exitCode(spawn(startProgram(app), [link], { stdio: 'ignore', env }))).toBe(0);
  }
  const tried = how === 'can’t run' ? '' : '0.1.1 first;';
  expect(await started()).toBe(`${tried}0.1.0 first;0.1.0 second;`);
  expect(refusedVersion(app)).toBe('0.1.1');
});

it.runIf(hasPackage).each([
  { why: 'it has done its work', code: '', signal: null, exit: 0 },
  { why: 'the computer was at fault', code: 'process.exit(69)', signal: null, exit: 69 },
  {
    why: 'somebody ended it',
    code: `process.once('SIGTERM', () => process.exit(143)); setInterval(() => {}, 1e3)`,
    signal: 'SIGTERM',
    exit: 143,
  },
] as const)('stays with a new version that ends since $why', async ({ code, signal, exit }) => {
  const { app, started } = await installScripts('', code);
  const child = spawn(startProgram(app), ['first'], { stdio: 'ignore' });
  const ended = exitCode(child);
  await vi.waitFor(async () => expect(await started()).toBe('0.1.1 first;'));
  if (signal) child.kill(signal);
  expect(await ended).toBe(exit);
  expect([await started(), refusedVersion(app)]).toEqual(['0.1.1 first;', null]);
});

it.runIf(hasPackage)(
  'replaces itself by a newer version of its maker, and by nothing else',
  async () => {
    vi.stubEnv('QD_BUILD', JSON.stringify(await buildSettings()));
    const app = { root: path.join(folder, 'Tolvenar-Cloud'), version: '0.1.0' };
    await install(app, path.join(import.meta.dirname, '../apps/desktop/dist/renderer'));
    const next = { root: path.join(folder, 'next/Tolvenar-Cloud'), version: '0.1.1' };
    await cp(versionFolder(app, '0.1.0'), versionFolder(next, '0.1.1'), { recursive: true });
    makeCurrent(next, '0.1.1');
    const old = await startApp(app);
    await eventually('app:getInfo', { version: '0.1.0' });

    const release = { version: '0.1.2', file: 'package', size: 4, sha512: 'of another file' };
    await writeFile(path.join(feed, 'package'), 'evil');
    await writeRelease(feed, release, newKeys().signingKey);
    expect(await invoke('updates:check')).toMatchObject({ state: 'error', during: 'check' });
    await writeRelease(feed, { ...release, version: '0.0.9' }, signingKey);
    expect(await invoke('updates:check')).toEqual({ state: 'not-available' });
    await writeRelease(feed, release, signingKey);
    await invoke('updates:check');
    await eventually('updates:getStatus', { state: 'error', during: 'download' });

    await publish(next, feed, signingKey);
    await invoke('updates:check');
    await eventually('updates:getStatus', { state: 'downloaded', version: '0.1.1' });
    const ended = exitCode(old);
    // The app may be gone before its answer arrives.
    await invoke('updates:install').catch(() => undefined);
    expect(await ended).toBe(0);
    await eventually('app:getInfo', { version: '0.1.1' });
    expect(await readlink(path.join(app.root, 'current'))).toBe('versions/0.1.1');

    await endApp();
    expect(await exitCode(await startApp(app, '--uninstall'))).toBe(0);
    expect(existsSync(app.root)).toBe(false);
    const filesIn = async (name: string) =>
      (await readdir(path.join(folder, name), { recursive: true, withFileTypes: true }))
        .filter((entry) => entry.isFile())
        .map((entry) => entry.name);
    expect([...(await filesIn('config')), ...(await filesIn('data'))]).toEqual([]);
  },
);
