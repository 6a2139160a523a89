import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { startLocalService } from '@qd/local-service';
import { chromium } from 'playwright';
import { build as buildFile } from 'vite';
import type { AppContext } from '../e2e/desktop-app/main.ts';
import { type RemoteApp, startRemoteApp } from '../e2e/remote-app/start.ts';
import { build } from '../tools/build.ts';
import { chromiumOptions } from '../tools/chromium.ts';
import { type Figure, figures } from './figure.ts';
import { APP_LIMITS } from './limits.ts';

const STARTS = 7;
const UPLOADS = 3;
const UPLOAD_BYTES = 500 * 1024 ** 2;
const ROOT = path.join(import.meta.dirname, '..');
/** As deep as the source, which finds the built page from where it stands. */
const BUILT_HOST = path.join(ROOT, 'node_modules/.bench');
/** Where the user writes to the agent. */
const COMPOSER = '[data-kb="composer"]';

const hasScreen =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** The whole app as it is installed, signed in to the local service: how soon one can write. */
export default async function measureApp(): Promise<Figure[]> {
  await build(['desktopPage', 'host']);
  await buildHost();
  const userData = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const service = await startLocalService({ withSamples: true, log: () => {} });
  const startApp = () =>
    startRemoteApp<AppContext>({
      program: path.join(BUILT_HOST, 'main.js'),
      args: [userData, ...(hasScreen ? ['shown'] : [])],
      env: { QD_LOCAL_SERVICE: service.url },
    });
  try {
    // The first start also installs the runtime's own page.
    const first = await startApp();
    await signIn(first);
    await first.stop();

    const letter: number[] = [];
    while (letter.length < STARTS) {
      const startedMs = performance.now();
      const app = await startApp();
      await app.evaluate(`(${typeLetter.toString()})(${JSON.stringify(COMPOSER)})`);
      letter.push(performance.now() - startedMs);
      await app.stop();
    }

    const file = path.join(userData, 'large');
    await writeFile(file, '');
    await truncate(file, UPLOAD_BYTES);
    const upload: number[] = [];
    while (upload.length < UPLOADS) {
      const app = await startApp();
      upload.push(await uploadGrowth(app, file));
      await app.stop();
    }
    return figures('app', APP_LIMITS, { letter, upload });
  } finally {
    await service.close();
    await rm(userData, { recursive: true, force: true });
  }
}

/** The host with the test's way into it, bundled like the app itself: its source would start later. */
async function buildHost(): Promise<void> {
  await buildFile({
    configFile: false,
    logLevel: 'warn',
    root: ROOT,
    resolve: { noExternal: true },
    build: {
      ssr: path.join(ROOT, 'e2e/desktop-app/main.ts'),
      target: 'node24',
      outDir: BUILT_HOST,
      emptyOutDir: true,
      rolldownOptions: {
        external: ['@napi-rs/keyring', 'node-screenshots', 'usocket', 'x11'],
      },
    },
  });
}

/** Agrees in the system's browser to what the app's sign-in button leads to. */
async function signIn(app: RemoteApp<AppContext>): Promise<void> {
  const browser = await chromium.launch(chromiumOptions);
  try {
    let address: string | undefined;
    while (!address) {
      // The gate ignores clicks that come too soon after it has appeared.
      await delay(200);
      await app.evaluate(`document.querySelector('button')?.click()`);
      [address] = await app.run(({ opened }) => opened);
    }
    const page = await browser.newPage({ locale: 'en' });
    await page.goto(address);
    await page.getByRole('button', { name: 'Continue' }).click();
    await app.evaluate(`(${typeLetter.toString()})(${JSON.stringify(COMPOSER)})`);
  } finally {
    await browser.close();
  }
}

/** By how many megabytes the host grows at most while it sends a file that the user has picked. */
async function uploadGrowth(app: RemoteApp<AppContext>, file: string): Promise<number> {
  await app.run(async ({ control }, picked: string) => {
    const page = await control('https://bundle.invalid/');
    const expression = `picker = Object.assign(document.createElement('input'), { type: 'file' })`;
    const { result } = await page.send('Runtime.evaluate', { expression });
    await page.send('DOM.setFileInputFiles', { files: [picked], objectId: result.objectId });
  }, file);
  const create = JSON.stringify({
    session_id: 's_outage',
    size: UPLOAD_BYTES,
    kind: 'attached_file',
    name: 'large',
  });
  const usedMb = () => app.run(() => process.memoryUsage.rss() / 1024 ** 2);

  const startMb = await usedMb();
  let mostMb = startMb;
  let isSent = false;
  const sending = app.evaluate(`qdDesktop.pathForFile(picker.files[0]).then((path) =>
    qdDesktop.invoke('files:upload', { id: 'bench', path, create: ${create} }))`);
  void sending.finally(() => (isSent = true));
  while (!isSent) {
    await delay(20);
    mostMb = Math.max(mostMb, await usedMb());
  }
  const { status } = (await sending) as { status: number };
  if (status !== 200) throw new Error(`The upload ended with ${status}.`);
  return mostMb - startMb;
}

/** Runs in the page: writes a letter as soon as there is a field for it, and waits until it shows. */
async function typeLetter(selector: string): Promise<void> {
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  let field = document.querySelector<HTMLTextAreaElement>(selector);
  while (!field) {
    await nextFrame();
    field = document.querySelector<HTMLTextAreaElement>(selector);
  }
  field.focus();
  document.execCommand('insertText', false, 'a');
  // Painted at the end of the next frame.
  await nextFrame();
  if (!field.value.includes('a')) throw new Error('The composer took no letter.');
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });
}
