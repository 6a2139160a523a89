/*
 * Measures the helper program from two sides: its memory after real work, and how many messages a
 * second get through to the app's page when a program is noisy. For the memory it builds the
 * helper into a temporary folder, starts it without the app and lets a test service call its
 * tools. The noise runs in the built app with another program in the helper's place. One follows
 * the other, so neither disturbs the other's figure.
 */
import { readFileSync } from 'node:fs';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { openConnection } from '@qd/desktop/main/helper/connection.ts';
import { spawnHelper } from '@qd/desktop/main/helper/spawnHelper.ts';
import { startMachineService } from '../apps/cloud-helper/src/testing/machineService.ts';
import { build } from '../tools/build.ts';
import { type BuiltApp, openBuiltApp } from './builtApp.ts';
import { type Figure, figures } from './figure.ts';
import { PROGRAM_LIMITS } from './limits.ts';

/**
 * The program that works on this computer for agents, built as it is installed: by itself, and
 * what it costs the app.
 */

const CALLS = 300;
const NOISY_PROGRAM = path.join(import.meta.dirname, 'program/noisy-program');

export default async function measureProgram(): Promise<Figure[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const file = path.join(folder, 'program');
  await build(['helper'], { outDir: path.join(folder, 'built') });
  // Runs the build with the same Node as this bench. Through exec, Node replaces the shell and
  // keeps its process id, so the script leaves no extra process between the caller and the
  // program.
  await writeFile(file, `#!/bin/sh\nexec "${process.execPath}" "${folder}/built/main.js"\n`);
  await chmod(file, 0o755);
  const app = await openBuiltApp();
  try {
    return figures('program for this computer', PROGRAM_LIMITS, {
      memory: [await workingMb(file)],
      messages: [await noise(app)],
    });
  } finally {
    await app.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** The program without the app, spoken to as the host does. */
async function openProgram(file: string, url: string) {
  const child = spawnHelper(file, () => {});
  let lastId = 0;
  const { request } = openConnection({
    process: child,
    nextId: () => (lastId += 1),
    onEvent() {},
    log() {},
  });
  // The data folder lies beside the script, so it goes when the temporary folder is removed.
  await request('helper.init', {
    ...{ data_dir: `${file}-data`, client_device_id: 'c1', device_name: 'Bench' },
    ...{ client_version: 'desktop/0.1.0', platform: 'linux', kelvane_base: url },
  });
  return {
    request,
    stop: () =>
      new Promise<void>((resolve) => {
        // Listens before it ends the program, so that the exit isn't missed. Whoever awaits this
        // can then remove the program's files.
        child.onExit(() => resolve());
        child.end();
      }),
  };
}

/** How large the program is once a session has worked in a folder here. */
async function workingMb(file: string): Promise<number> {
  const folder = path.dirname(file);
  const service = await startMachineService();
  const program = await openProgram(file, service.url);
  try {
    // The session is tied to the folder through the project: p_1 is also what set_workdir names
    // below, while start names just the session.
    service.sessions.set('s_1', { project_id: 'p_1' });
    await writeFile(path.join(folder, 'notes.md'), 'Notes\n'.repeat(1000));
    const expires_at = Date.now() + 3_600_000;
    await program.request('auth.set', { access_token: 'token', user_id: 'u_1', expires_at });
    await program.request('devices.register', {});
    await program.request('local_exec.set_workdir', { project_id: 'p_1', path: folder });
    await program.request('local_exec.policy_set', { exec_enabled: true });
    await program.request('local_exec.start', { session_id: 's_1' });
    // An answer to start doesn't tell that the link is up, so this looks every 10 ms until the
    // service has received its opening frame.
    while (!service.frames.some(({ type }) => type === 'link_open')) await delay(10);

    // Reads the same 6,000 bytes 300 times, one call after the other. A failed call ends the
    // bench, as the memory of a program that did no work would tell nothing.
    for (let call = 0; call < CALLS; call += 1) {
      const { status } = await service.call('s_1', 'read', { path: 'notes.md' });
      if (status !== 'succeeded') throw new Error(`The call ended as ${status}.`);
    }
    // The shell's parent is the process that started it, so the program gives away its own id. The
    // memory is read before the finally block stops it.
    const { output } = await service.call('s_1', 'exec', { command: 'echo $PPID' });
    return memoryMb(Number(output?.text));
  } finally {
    await program.stop();
    service.close();
  }
}

/** Only Linux tells it: elsewhere NaN. */
function memoryMb(pid: number): number {
  if (process.platform !== 'linux') return NaN;
  const rollup = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
  // Pss divides each shared page among the processes that use it. The kernel gives kilobytes:
  // 51200 becomes 50.
  return Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1]) / 1024;
}

/** How many messages a second reach the page of a program that has much to tell. */
async function noise({ start }: BuiltApp): Promise<number> {
  const app = await start({ QD_HELPER_BIN: NOISY_PROGRAM });
  try {
    // Runs in the page. What arrives in the first three seconds is dropped; 900 messages in the
    // next three give 300 a second.
    const messages = (await app.evaluate(`(async () => {
      const rest = () => new Promise((resolve) => setTimeout(resolve, 3_000));
      let messages = 0;
      qdDesktop.on('helper:events', () => (messages += 1));
      // The page itself has settled by then.
      await rest();
      messages = 0;
      await rest();
      return messages / 3;
    })()`)) as number;
    // A count of zero would look like the best result, since run.ts accepts whatever is at or
    // below the limit.
    if (messages === 0) throw new Error('The page heard nothing.');
    return messages;
  } finally {
    await app.stop();
  }
}
