import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import type { AppContext } from '../e2e/desktop-app/main.ts';
import { startRemoteApp } from '../e2e/remote-app/start.ts';
import { build } from '../tools/build.ts';
import { type Figure, figures } from './figure.ts';
import { APP_LIMITS } from './limits.ts';

const STARTS = 5;

/** The whole app, built and without a screen, against the local service. */
export default async function measureApp(): Promise<Figure[]> {
  await build(['desktopPage', 'host']);
  const userData = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const service = await startLocalService({ log: () => {} });
  const startsMs: number[] = [];
  try {
    // The first start of all installs the runtime's own page, so it counts for nothing.
    for (let start = 0; start <= STARTS; start += 1) startsMs.push(await startMs());
  } finally {
    await service.close();
    await rm(userData, { recursive: true, force: true });
  }
  return figures('app', APP_LIMITS, { start: Math.min(...startsMs.slice(1)) });

  async function startMs(): Promise<number> {
    const startedMs = performance.now();
    const app = await startRemoteApp<AppContext>({
      program: path.join(import.meta.dirname, '../e2e/desktop-app/main.ts'),
      args: [userData],
      env: { QD_LOCAL_SERVICE: service.url },
    });
    try {
      await app.evaluate(`new Promise((resolve) => {
        const look = () => (document.querySelector('button') ? resolve() : setTimeout(look, 5));
        look();
      })`);
      return performance.now() - startedMs;
    } finally {
      await app.stop();
    }
  }
}
