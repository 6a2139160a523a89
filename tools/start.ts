import { spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as delay } from 'node:timers/promises';
import { BRAND } from '@qd/brand/brand.ts';
import {
  FolderInUseError,
  joinLocalService,
  startLocalService,
  type LocalService,
} from '@qd/local-service';
import { lockFolder, tellInstance } from '@qd/shell/browser/engine/instance.ts';
import { build } from './build.ts';
import { serveWeb } from './serveWeb.ts';

/**
 * Starts the app with the local service in place of the cloud: the desktop window, or with `--web`
 * the same interface for an ordinary browser. Ends everything that it started. With `--unreleased` it
 * also shows what releases hide, on a program that only plays it.
 */
const root = path.join(import.meta.dirname, '..');
const stateFolder = path.join(root, '.local');
const SERVICE_PORT = 4100;
const WEB_PORT = 4173;
const RETRY_MS = 200;

const wantsWeb = process.argv.includes('--web');
const unreleased = process.argv.includes('--unreleased');
const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
if (!wantsWeb && !hasDisplay) {
  console.log('There is no display for a window, so the web version starts.');
}
try {
  await (wantsWeb || !hasDisplay ? startWeb() : startDesktop());
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

async function startWeb(): Promise<void> {
  console.log('Building the interface …');
  const [service] = await Promise.all([useService(), build(['web'], { unreleased })]);
  const { url } = await serveWeb({ serviceUrl: service.url, port: WEB_PORT });
  onEnd(() => void service.close().then(() => process.exit()));
  console.log(`Open ${url} in a browser. Ctrl+C ends it.`);
}

async function startDesktop(): Promise<void> {
  // Held for as long as this start and its app run. Two at once would build over each other.
  while (!lockFolder(path.join(stateFolder, 'start'))) {
    if (await tellInstance(path.join(stateFolder, 'desktop'), process.argv)) {
      console.log('The app runs already, so its window comes up. Quit it first to start it anew.');
      return;
    }
    await delay(RETRY_MS);
  }
  console.log('Building the app …');
  const [service] = await Promise.all([
    useService(),
    build(['desktopPage', 'host'], { unreleased }),
  ]);
  console.log('Opening the window. Quit the app or press Ctrl+C to end everything.');
  const program = path.join(root, 'apps/desktop/dist/index.js');
  const helper = unreleased ? 'scripted-helper' : 'cloud-helper';
  const host = spawn(process.execPath, [program, ...process.argv.slice(2)], {
    // The host quits when this channel closes, so it never outlives its service.
    stdio: ['ignore', 'inherit', 'pipe', 'ipc'],
    env: {
      ...process.env,
      QD_LOCAL_SERVICE: service.url,
      // What works on this computer for agents in the cloud.
      QD_HELPER_BIN: process.env.QD_HELPER_BIN ?? path.join(root, 'apps/cloud-helper/bin', helper),
      // Compiled once, the program starts a fifth of a second sooner.
      NODE_COMPILE_CACHE: path.join(root, 'node_modules/.cache/compile'),
    },
    // Else Ctrl+C would reach it, and the browser behind it, a second time.
    detached: process.platform !== 'win32',
  });
  let hasSaidWhy = false;
  onError(host.stderr!, (line) => {
    hasSaidWhy = true;
    console.error(line);
  });
  // Windows knows no signal that a program could answer. The second one ends it there all the same.
  const isAsked = process.platform === 'win32';
  onEnd(() => (isAsked && host.connected ? host.disconnect() : host.kill()));
  // Its event `close` never comes when this side has closed the channel.
  const [[code]] = await Promise.all([once(host, 'exit'), once(host.stderr!, 'close')]);
  if (code !== 0 && !hasSaidWhy) {
    console.error('The app has ended by a failure. See .local/desktop/logs/main.log');
  }
  await service.close();
  process.exit(code ?? 1);
}

/** The service on this folder's state: a new one, or the one that runs already. */
async function useService(): Promise<Pick<LocalService, 'url' | 'close'>> {
  const options = { folder: stateFolder, withSamples: true, appScheme: BRAND.desktop.schemes[0] };
  try {
    const service = await startLocalService({ ...options, port: SERVICE_PORT }).catch(
      (error: NodeJS.ErrnoException) => {
        if (error.code !== 'EADDRINUSE') throw error;
        return startLocalService(options);
      },
    );
    console.log(`The local service answers at ${service.url} and keeps its state in .local`);
    return service;
  } catch (error) {
    if (!(error instanceof FolderInUseError) || !error.url) throw error;
    const { url } = error;
    console.log(`The local service runs already at ${url}`);
    // A development server has a port of its own, to which it comes back.
    const isDevelopment = new URL(url).port !== String(SERVICE_PORT);
    return isDevelopment ? { url, close: async () => {} } : joinLocalService(url, options);
  }
}

/** Leaves out the app's diagnostic lines, which its log keeps as well. */
function onError(output: NodeJS.ReadableStream, listener: (line: string) => void): void {
  let isDiagnostic = false;
  createInterface(output).on('line', (line) => {
    // Further lines of one message are indented.
    isDiagnostic = /^\[[\w-]+\] /.test(line) || (isDiagnostic && /^\s/.test(line));
    if (!isDiagnostic) listener(line);
  });
}

/** At every signal, and when the shell that npm has started this with is gone. */
function onEnd(end: () => void): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, end);
  const shell = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === shell) return;
    clearInterval(watch);
    end();
  }, 1_000);
  watch.unref();
}
