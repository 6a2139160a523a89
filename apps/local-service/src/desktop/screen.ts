import { fork, spawn, type ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { accessSync, constants, existsSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { makeTemporaryFolder } from '../temporaryFolder.ts';

/** What a screen is made of. */
export interface ScreenPrograms {
  xServer: string;
  browser: string;
}

export interface ScreenOptions {
  programs: ScreenPrograms;
  /** The address that its browser shows. */
  page: string;
  /** The screen has gone by itself. */
  onLost: () => void;
}

export type Screen = ReturnType<typeof openScreen>;

const SIZE = { width: 1280, height: 800 };
const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const START_TIMEOUT_MS = 30_000;
const REOPEN_MS = 500;
const REMOVAL_ATTEMPTS = 20;
const PICTURE_SCRIPT = new URL('takePictures.ts', import.meta.url);

/** The programs on this machine, or the packages that are missing for them. */
export function findPrograms(env: NodeJS.ProcessEnv): ScreenPrograms | { missing: string[] } {
  const folders = process.platform === 'linux' ? (env.PATH ?? '').split(path.delimiter) : [];
  const find = (names: readonly string[]) =>
    names.flatMap((name) => folders.map((folder) => path.join(folder, name))).find(isProgram);
  const xServer = find(['Xtigervnc']);
  const browser = env.CHROMIUM ?? find(BROWSERS);
  if (xServer && browser) return { xServer, browser };
  return {
    missing: [...(xServer ? [] : ['tigervnc-standalone-server']), ...(browser ? [] : ['chromium'])],
  };
}

/**
 * A screen of its own with one browser on it. Nothing of the developer's own desktop gets in: the
 * programs know neither its display nor its home folder. The picture streams over a socket file that
 * only this user can open, and only who has the screen's key may draw on it.
 */
export function openScreen({ programs, onLost, ...options }: ScreenOptions) {
  let { page } = options;
  const folder = makeTemporaryFolder('desktop');
  const streamFile = path.join(folder, 'stream');
  const keyFile = path.join(folder, 'key');
  writeFileSync(keyFile, accessKey(), { mode: 0o600 });
  const env: NodeJS.ProcessEnv = {
    PATH: process.env.PATH,
    LANG: process.env.LANG,
    HOME: folder,
    TMPDIR: folder,
    XAUTHORITY: keyFile,
  };
  let browser: ChildProcess | undefined;
  let camera: { process: ChildProcess; gone: AbortSignal } | undefined;
  let isOpen = true;

  const xServer = run(programs.xServer, [
    '-displayfd',
    '3',
    '-auth',
    keyFile,
    '-nolisten',
    'tcp',
    '-rfbunixpath',
    streamFile,
    '-rfbunixmode',
    '0600',
    '-rfbport',
    '-1',
    // Every stream comes through the service: pages that leave early must not count as intruders.
    '-SecurityTypes',
    'None',
    '-UseBlacklist=0',
    '-AlwaysShared',
    '-geometry',
    `${SIZE.width}x${SIZE.height}`,
    '-depth',
    '24',
  ]);
  const ready = displayOf(xServer).then((display) => {
    env.DISPLAY = display;
    openBrowser();
  });

  xServer.once('close', () => {
    if (isOpen) onLost();
  });

  /** Ends with the service, however that goes. */
  function run(file: string, args: readonly string[]): ChildProcess {
    return spawn('setpriv', ['--pdeathsig', 'TERM', file, ...args], {
      env,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
      detached: true,
    });
  }

  function openBrowser(): void {
    if (!isOpen) return;
    browser = openWindow();
    // Whoever has control may close the window. An empty screen would be of no use.
    browser.once('close', () => void setTimeout(openBrowser, REOPEN_MS).unref());
  }

  function openWindow(): ChildProcess {
    return run(programs.browser, [
      `--app=${page}`,
      `--user-data-dir=${path.join(folder, 'browser')}`,
      // Without a window manager it leaves out its last row and column.
      '--ozone-platform=x11',
      `--window-size=${SIZE.width + 2},${SIZE.height + 2}`,
      '--window-position=-1,-1',
      '--no-first-run',
      '--password-store=basic',
      '--test-type',
      // Chromium's own sandbox refuses root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ]).once('error', () => undefined);
  }

  function openCamera() {
    const gone = new AbortController();
    const child = fork(PICTURE_SCRIPT, { env, execArgv: [], serialization: 'advanced' });
    child.once('exit', () => {
      camera = undefined;
      gone.abort();
    });
    return { process: child, gone: gone.signal };
  }

  return {
    /** Settles once the picture can be streamed. */
    ready,
    streamFile,

    /** Opens another address, above what shows. */
    show: (address: string): void => {
      if (address === page || !isOpen) return;
      page = address;
      // The running browser takes it over.
      if (browser) openWindow();
    },

    /** What is on the screen, as PNG. Undefined while nothing has been drawn yet. */
    async takePicture(): Promise<Buffer | undefined> {
      await ready;
      camera ??= openCamera();
      const taken = once(camera.process, 'message', { signal: camera.gone });
      camera.process.send('');
      const [picture] = (await taken) as [Uint8Array | null];
      return picture ? Buffer.from(picture) : undefined;
    },

    /** Ends everything at once, so that it can also run when the process exits. */
    end(): void {
      isOpen = false;
      camera?.process.kill('SIGKILL');
      if (browser) killGroup(browser);
      xServer.kill();
      removeFolder(folder);
    },
  };
}

/** The number that the server writes to its third descriptor once it takes connections. */
function displayOf(xServer: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => xServer.kill('SIGKILL'), START_TIMEOUT_MS);
    let text = '';
    (xServer.stdio[3] as Readable).setEncoding('utf8').on('data', (part: string) => {
      text += part;
      if (!text.endsWith('\n')) return;
      clearTimeout(timer);
      resolve(`:${text.trim()}`);
    });
    xServer.once('error', reject);
    xServer.once('close', (code, signal) => {
      clearTimeout(timer);
      reject(new Error(`The X server ended (${signal ?? code})`));
    });
  });
}

function killGroup({ pid }: ChildProcess): void {
  try {
    if (pid !== undefined) process.kill(-pid, 'SIGKILL');
  } catch {
    // All of it has ended already, as a browser does that loses its screen.
  }
}

/** Programs that have just been killed may still write for a moment. */
function removeFolder(folder: string): void {
  for (let attempt = 0; attempt < REMOVAL_ATTEMPTS && existsSync(folder); attempt += 1) {
    try {
      rmSync(folder, { recursive: true });
    } catch {
      // Not empty after all. What the last attempt leaves is a temporary folder.
    }
  }
}

/** A key for any display, in the form of an Xauthority file. */
function accessKey(): Buffer {
  const ANY_ADDRESS = 0xffff;
  const name = Buffer.from('MIT-MAGIC-COOKIE-1');
  const key = randomBytes(16);
  const number = (value: number) => Buffer.from([value >> 8, value & 0xff]);
  return Buffer.concat([
    number(ANY_ADDRESS),
    number(0),
    number(0),
    number(name.length),
    name,
    number(key.length),
    key,
  ]);
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
