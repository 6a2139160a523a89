import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { onTestFinished } from 'vitest';
import { startHostSide } from './hostSide.ts';

export const PROGRAM = path.join(import.meta.dirname, '../../bin/cloud-helper');
export const SCRIPTED_PROGRAM = path.join(import.meta.dirname, '../../bin/scripted-helper');
/** Halves the time that a start takes, once a program has ended by itself. */
const COMPILE_CACHE = path.join(import.meta.dirname, '../../../../node_modules/.cache/compile');

/** A home folder for one test, with a project in it. Real paths. */
export async function makeHome() {
  const home = await realpath(await mkdtemp(path.join(tmpdir(), 'helper-')));
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }));
  const project = path.join(home, 'site');
  await mkdir(project);
  return { home, project, dataDir: path.join(home, '.app/helper') };
}

/** Starts the program itself, as the host does. */
export async function startProgram(options: { home: string; url?: string; program?: string }) {
  const { home, url, program: file = PROGRAM } = options;
  const child = spawn(file, [], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: { ...process.env, HOME: home, NODE_COMPILE_CACHE: COMPILE_CACHE },
  });
  const exited = once(child, 'exit');
  onTestFinished(async () => {
    child.kill();
    await exited;
  });
  const host = await startHostSide({ input: child.stdin, output: child.stdout, home, url });
  return {
    ...host,
    pid: child.pid!,
    async kill(signal: NodeJS.Signals): Promise<void> {
      child.kill(signal);
      await exited;
    },
  };
}
