import { truncate, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { AppContext } from '../e2e/desktop-app/main.ts';
import type { RemoteApp } from '../e2e/remote-app/start.ts';
import { openBuiltApp, writeLetter } from './builtApp.ts';
import { type Figure, figures } from './figure.ts';
import { APP_LIMITS } from './limits.ts';

const STARTS = 7;
const UPLOADS = 3;
const UPLOAD_BYTES = 500 * 1024 ** 2;

/** The whole app, signed in to the local service: how soon one can write. */
export default async function measureApp(): Promise<Figure[]> {
  const { folder, start, close } = await openBuiltApp();
  try {
    const letter: number[] = [];
    while (letter.length < STARTS) {
      const startedMs = performance.now();
      const app = await start();
      await writeLetter(app);
      letter.push(performance.now() - startedMs);
      await app.stop();
    }

    const file = path.join(folder, 'large');
    await writeFile(file, '');
    await truncate(file, UPLOAD_BYTES);
    const upload: number[] = [];
    while (upload.length < UPLOADS) {
      const app = await start();
      upload.push(await uploadGrowth(app, file));
      await app.stop();
    }
    return figures('app', APP_LIMITS, { letter, upload });
  } finally {
    await close();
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
