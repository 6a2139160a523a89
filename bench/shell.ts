import { readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type ShellApp, startShellApp } from '../e2e/shell-app/start.ts';
import { type Figure, figures } from './figure.ts';
import { RUNTIME_LIMITS } from './limits.ts';

/**
 * What the desktop runtime adds: to the start, to each call between page and host, to each file that
 * a page loads, and in memory. Without a screen, on a page with next to nothing in it.
 */

const STARTS = 5;

export default async function measureRuntime(): Promise<Figure[]> {
  const userData = await mkdtemp(path.join(tmpdir(), 'bench-'));
  // The first start of all installs the runtime's own page, so it counts for nothing.
  let app = await startShellApp({ userData });
  try {
    const startsMs: number[] = [];
    for (let start = 0; start < STARTS; start += 1) {
      await app.stop();
      app = await startShellApp({ userData });
      startsMs.push(app.startMs);
    }
    return figures('runtime', RUNTIME_LIMITS, {
      start: startsMs,
      memory: [await memoryMb(app)],
      call: await timesMs(app, `host.invoke('echo', 1)`, 500),
      bigCall: await timesMs(app, `host.invoke('echo', bytes)`, 5),
      file: await timesMs(app, `fetch('/x').then((answer) => answer.text())`, 500),
    });
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

/** How long an expression in the page takes to settle, again and again. */
async function timesMs(app: ShellApp, expression: string, times: number): Promise<number[]> {
  return (await app.evaluate(`(async () => {
    const bytes = new Uint8Array(5 * 1024 * 1024);
    const durations = [];
    for (let time = 0; time < ${times}; time += 1) {
      const startedMs = performance.now();
      await ${expression};
      durations.push(performance.now() - startedMs);
    }
    return durations;
  })()`)) as number[];
}

/** Memory that processes share counts once. Only Linux tells it: elsewhere NaN. */
async function memoryMb({ run, process: host }: ShellApp): Promise<number> {
  if (process.platform !== 'linux') return NaN;
  const { processInfo } = await run(({ browser }) => browser.send('SystemInfo.getProcessInfo'));
  const kilobytes = [host.pid!, ...processInfo.map(({ id }) => id)].map((pid) =>
    Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1]),
  );
  return kilobytes.reduce((sum, own) => sum + own, 0) / 1024;
}
