import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished, vi } from 'vitest';
import type { FakeService } from './fakeService.ts';

export const PROGRAM = path.join(import.meta.dirname, '../../bin/cloud-helper');
export const SCRIPTED_PROGRAM = path.join(import.meta.dirname, '../../bin/scripted-helper');
/** Halves the time that a start takes, once a program has ended by itself. */
const COMPILE_CACHE = path.join(import.meta.dirname, '../../../../node_modules/.cache/compile');

interface HelperEvent {
  event: string;
  data: Record<string, unknown>;
}

/** A home folder for one test, with a project in it. Real paths. */
export async function makeHome() {
  const home = await realpath(await mkdtemp(path.join(tmpdir(), 'helper-')));
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }));
  const project = path.join(home, 'site');
  await mkdir(project);
  return { home, project, dataDir: path.join(home, '.app/helper') };
}

/** What the host tells the program first. */
export const initParams = (home: string, url: string) => ({
  data_dir: path.join(home, '.app/helper'),
  client_device_id: 'client_1',
  device_name: 'Desk',
  client_version: 'desktop/0.1.0',
  platform: 'linux',
  kelvane_base: url,
});

/** Starts the program itself, as the host does. */
export async function startProgram(options: { home: string; url?: string; program?: string }) {
  const { home, url = 'http://127.0.0.1:9', program: file = PROGRAM } = options;
  const child = spawn(file, [], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: { ...process.env, HOME: home, NODE_COMPILE_CACHE: COMPILE_CACHE },
  });
  const exited = once(child, 'exit');
  onTestFinished(async () => {
    child.kill();
    await exited;
  });
  const events: HelperEvent[] = [];
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;
  createInterface(child.stdout).on('line', (line) => {
    const { id, result, error, ...event } = JSON.parse(line) as Record<string, unknown>;
    if (typeof id !== 'number') events.push(event as unknown as HelperEvent);
    else if (error) waiting.get(id)?.reject(error as Error);
    else waiting.get(id)?.resolve(result);
  });

  function request<Result = unknown>(method: string, params?: object): Promise<Result> {
    lastId += 1;
    const answer = Promise.withResolvers<unknown>();
    waiting.set(lastId, answer);
    child.stdin.write(`${JSON.stringify({ id: lastId, method, params })}\n`);
    return answer.promise as Promise<Result>;
  }

  await request('helper.init', initParams(home, url));

  const program = {
    pid: child.pid!,
    events,
    request,
    signIn: (user_id = 'u_1', access_token = 'token') =>
      request('auth.set', { access_token, user_id, expires_at: Date.now() + 3_600_000 }),
    event: (event: string, data: object = {}) =>
      vi.waitUntil(() => events.findLast((it) => it.event === event && hasAll(it.data, data))),
    /** Until the link of a session is in this state. */
    link: (session_id: string, state: string) =>
      program.event('local_exec.event', { session_id, state }),
    async kill(signal: NodeJS.Signals): Promise<void> {
      child.kill(signal);
      await exited;
    },
  };
  return program;
}

export type Program = Awaited<ReturnType<typeof startProgram>>;

function hasAll(data: Record<string, unknown>, wanted: object): boolean {
  return Object.entries(wanted).every(([name, value]) => data[name] === value);
}

/** A signed-in program whose session `s_1` works in the project's folder. */
export async function startLinked(service: FakeService, policy: object = {}) {
  const folders = await makeHome();
  service.sessions.set('s_1', { project_id: 'p_1' });
  const program = await startProgram({ home: folders.home, url: service.url });
  await program.signIn();
  await program.request('devices.register', { refresh: true });
  await program.request('local_exec.set_workdir', { project_id: 'p_1', path: folders.project });
  await program.request('local_exec.policy_set', { exec_enabled: true, ...policy });
  await program.request('local_exec.start', { session_id: 's_1' });
  await program.link('s_1', 'connected');
  return { ...folders, program };
}
