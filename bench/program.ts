import { readFileSync } from 'node:fs';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { openConnection } from '@qd/desktop/main/helper/connection.ts';
import { spawnHelper } from '@qd/desktop/main/helper/spawnHelper.ts';
import { startMachineService } from '../apps/cloud-helper/src/testing/machineService.ts';
import type { AppContext } from '../e2e/desktop-app/main.ts';
import type { RemoteApp } from '../e2e/remote-app/start.ts';
import { build } from '../tools/build.ts';
import { type BuiltApp, openBuiltApp } from './builtApp.ts';
import { atShare, type Figure, figures } from './figure.ts';
import { PROGRAM_LIMITS } from './limits.ts';

/**
 * The program that works on this computer for agents, built as it is installed: by itself, and
 * what it costs the app.
 */

const ROUNDS = 7;
const CALLS = 300;
const NOISY_PROGRAM = path.join(import.meta.dirname, 'program/noisy-program');
const NO_PROGRAM = path.join(import.meta.dirname, 'program/none');

export default async function measureProgram(): Promise<Figure[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const file = path.join(folder, 'program');
  await build(['helper'], { outDir: path.join(folder, 'built') });
  await writeFile(file, `#!/bin/sh\nexec "${process.execPath}" "${folder}/built/main.js"\n`);
  await chmod(file, 0o755);
  const app = await openBuiltApp();
  try {
    const start: number[] = [];
    while (start.length < ROUNDS) {
      const program = await openProgram(file, 'http://127.0.0.1:9');
      start.push(program.startMs);
      await program.stop();
    }
    return figures('program for this computer', PROGRAM_LIMITS, {
      start,
      ...(await measureAlone(file)),
      ...(await measureNoise(app)),
      ...(await measureCost(app, file)),
    });
  } finally {
    await app.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** The program without the app, spoken to as the host does. */
async function openProgram(file: string, url: string) {
  const startedMs = performance.now();
  const child = spawnHelper(file, () => {});
  let lastId = 0;
  const { request } = openConnection({
    process: child,
    nextId: () => (lastId += 1),
    onEvent() {},
    log() {},
  });
  await request('helper.init', {
    ...{ data_dir: `${file}-data`, client_device_id: 'c1', device_name: 'Bench' },
    ...{ client_version: 'desktop/0.1.0', platform: 'linux', kelvane_base: url },
  });
  return {
    startMs: performance.now() - startedMs,
    request,
    stop: () =>
      new Promise<void>((resolve) => {
        child.onExit(() => resolve());
        child.end();
      }),
  };
}

/** A session that works in a folder here: how long a call takes, and how large the program is by then. */
async function measureAlone(file: string) {
  const folder = path.dirname(file);
  const service = await startMachineService();
  const program = await openProgram(file, service.url);
  try {
    service.sessions.set('s_1', { project_id: 'p_1' });
    await writeFile(path.join(folder, 'notes.md'), 'Notes\n'.repeat(1000));
    const expires_at = Date.now() + 3_600_000;
    await program.request('auth.set', { access_token: 'token', user_id: 'u_1', expires_at });
    await program.request('devices.register', {});
    await program.request('local_exec.set_workdir', { project_id: 'p_1', path: folder });
    await program.request('local_exec.policy_set', { exec_enabled: true });
    await program.request('local_exec.start', { session_id: 's_1' });
    while (!service.frames.some(({ type }) => type === 'link_open')) await delay(10);

    const durations: number[] = [];
    while (durations.length < CALLS) {
      const startedMs = performance.now();
      const { status } = await service.call('s_1', 'read', { path: 'notes.md' });
      if (status !== 'succeeded') throw new Error(`The call ended as ${status}.`);
      durations.push(performance.now() - startedMs);
    }
    const { output } = await service.call('s_1', 'exec', { command: 'echo $PPID' });
    return { call: [atShare(durations, 0.95)], memory: [memoryMb(Number(output?.text))] };
  } finally {
    await program.stop();
    service.close();
  }
}

/** Only Linux tells it: elsewhere NaN. */
function memoryMb(pid: number): number {
  if (process.platform !== 'linux') return NaN;
  const rollup = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
  return Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1]) / 1024;
}

/** What reaches the page of a program that has much to tell. */
async function measureNoise({ start }: BuiltApp) {
  const app = await start({ QD_HELPER_BIN: NOISY_PROGRAM });
  try {
    const [messages, frame] = (await app.evaluate(`(async () => {
      let messages = 0;
      let longestMs = 0;
      let lastMs = 0;
      qdDesktop.on('helper:events', () => (messages += 1));
      // The page itself has settled by then.
      await new Promise((resolve) => setTimeout(resolve, 3_000));
      messages = 0;
      const endMs = performance.now() + 3_000;
      while (performance.now() < endMs) {
        const nowMs = await new Promise(requestAnimationFrame);
        if (lastMs) longestMs = Math.max(longestMs, nowMs - lastMs);
        lastMs = nowMs;
      }
      return [messages / 3, longestMs];
    })()`)) as [number, number];
    if (messages === 0) throw new Error('The page heard nothing.');
    return { messages: [messages], frame: [frame] };
  } finally {
    await app.stop();
  }
}

/** The app with the program and without, in turn: what it costs at the start and at the end. */
async function measureCost({ start }: BuiltApp, file: string) {
  const later: number[] = [];
  const quit: number[] = [];
  while (later.length < ROUNDS) {
    const without = await start({ QD_HELPER_BIN: NO_PROGRAM });
    const quitWithoutMs = await quitMs(without);
    const app = await start({ QD_HELPER_BIN: file });
    later.push(app.startMs - without.startMs);
    quit.push((await quitMs(app)) - quitWithoutMs);
  }
  return { later, quit };
}

async function quitMs(app: RemoteApp<AppContext>): Promise<number> {
  // The program is there by then, and signed in.
  await delay(2_000);
  const startedMs = performance.now();
  app.run(({ shell }) => shell.app.quit()).catch(() => {});
  await app.exited;
  return performance.now() - startedMs;
}
