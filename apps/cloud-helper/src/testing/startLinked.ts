import { PassThrough } from 'node:stream';
import { onTestFinished, vi } from 'vitest';
import { allEnded } from '../exec/command.ts';
import { createHelper } from '../helper.ts';
import { serveLines } from '../protocol.ts';
import type { FakeService } from './fakeService.ts';
import { startHostSide, type HostSide } from './hostSide.ts';
import { quickTimeout } from './quickWaits.ts';
import { makeHome, startProgram } from './startProgram.ts';

/** Runs the program in this process: at once, where its own process isn't what a test is about. */
export async function startInside(options: { home: string; url: string; deviceId?: string }) {
  vi.stubGlobal('setTimeout', quickTimeout);
  vi.stubEnv('HOME', options.home);
  // The program mends it for its commands.
  vi.stubEnv('PATH', process.env.PATH);
  const [input, output] = [new PassThrough(), new PassThrough()];
  const write = (line: string): void => void output.write(line);
  const helper = createHelper({
    version: '0.1.0',
    emit: (event, data) => write(`${JSON.stringify({ event, data })}\n`),
    onShutdown() {},
  });
  async function close(): Promise<void> {
    helper.close();
    await allEnded();
  }
  onTestFinished(close);
  serveLines({ input, write, call: helper.call });
  return { ...(await startHostSide({ input, output, ...options })), close };
}

/** A signed-in program whose session `s_1` works in the project's folder. */
export async function startLinked(service: FakeService, policy?: object) {
  const folders = await makeHome();
  const program = await startInside({ home: folders.home, url: service.url });
  await link(program, service, { folder: folders.project, policy });
  return { ...folders, program };
}

/** The same in a process of its own, which can be killed. */
export async function startLinkedProgram(service: FakeService) {
  const folders = await makeHome();
  const program = await startProgram({ home: folders.home, url: service.url });
  await link(program, service, { folder: folders.project });
  return { ...folders, program };
}

async function link(
  program: HostSide,
  service: FakeService,
  { folder, policy }: { folder: string; policy?: object },
): Promise<void> {
  service.sessions.set('s_1', { project_id: 'p_1' });
  await program.signIn();
  await program.request('devices.register', { refresh: true });
  await program.request('local_exec.set_workdir', { project_id: 'p_1', path: folder });
  await program.request('local_exec.policy_set', { exec_enabled: true, ...policy });
  await program.request('local_exec.start', { session_id: 's_1' });
  await program.link('s_1', 'connected');
}
