import { spawn } from 'node:child_process';
import path from 'node:path';
import { startLocalService, type LocalService } from '@qd/local-service';
import { preview } from 'vite';
import { build } from './build.ts';

/**
 * Starts the app with the local service in place of the cloud: the desktop window, or with `--web`
 * the same interface for an ordinary browser. Ends everything that it started.
 */
const root = path.join(import.meta.dirname, '..');
const SERVICE_PORT = 4100;
const WEB_PORT = 4173;

const wantsWeb = process.argv.includes('--web');
const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY);
if (wantsWeb) await startWeb();
else if (hasDisplay) await startDesktop();
else {
  console.log('There is no display for a window, so the web version starts.');
  await startWeb();
}

async function startWeb(): Promise<void> {
  console.log('Building the interface …');
  await build(['web']);
  const server = await preview({ root, preview: { port: WEB_PORT } });
  console.log(`Open ${server.resolvedUrls?.local[0]} in a browser. Ctrl+C ends it.`);
}

async function startDesktop(): Promise<void> {
  console.log('Building the app …');
  await build(['desktopPage', 'host']);

  const service = await localService();
  console.log('Opening the window. Quit the app or press Ctrl+C to end everything.');
  const host = spawn(process.execPath, [path.join(root, 'apps/desktop/dist/index.js')], {
    // The host quits when this channel closes, so it never outlives its service.
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, QD_LOCAL_SERVICE: service.url },
  });
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => host.kill());
  host.on('exit', (code) => void service.close().then(() => process.exit(code ?? 1)));
}

/** The service, or the one that an earlier start still runs: two would overwrite each other. */
async function localService(): Promise<Pick<LocalService, 'url' | 'close'>> {
  const folder = path.join(root, '.local');
  try {
    const service = await startLocalService({ folder, port: SERVICE_PORT, withSamples: true });
    console.log(`The local service answers at ${service.url} and keeps its state in .local`);
    return service;
  } catch (error) {
    const url = `http://127.0.0.1:${SERVICE_PORT}`;
    const isRunning = await fetch(`${url}/healthz`).then(
      (answer) => answer.ok,
      () => false,
    );
    if (!isRunning) throw error;
    console.log(`The local service runs already at ${url}`);
    return { url, close: async () => {} };
  }
}
