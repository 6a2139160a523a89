import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, it, vi } from 'vitest';
import { startFakeService } from './testing/fakeService.ts';
import { startInside, startLinked, startLinkedProgram } from './testing/startLinked.ts';

it('comes back after the connection is cut, with its links and all that runs', async () => {
  const service = await startFakeService();
  const { program, project } = await startLinked(service);
  const background = { command: 'sleep 300', background: true };
  const { output } = await service.call('s_1', 'exec', background);
  const command = 'echo once >> runs; until [ -e go ]; do sleep 0.1; done; cat runs';
  const call = service.startCall('s_1', 'exec', { command });
  const short = service.startCall('s_1', 'exec', { command: 'sleep 0.5; echo short' });
  await program.event('local_exec.event', { kind: 'request' });

  program.events.length = 0;
  service.cut();
  await program.event('local_exec.event', { state: 'offline', reason: 'network' });
  await program.link('s_1', 'connected');
  const shell_id = output!.shell_id!;
  expect(await service.call('s_1', 'bash_output', { shell_id })).toMatchObject({
    output: { running: true },
  });
  expect((await service.frame('background')).data).toEqual({ processes: 1 });
  expect(await short.result).toMatchObject({ output: { text: 'short\n' } });
  await writeFile(path.join(project, 'go'), '');
  expect(await call.result).toMatchObject({ output: { text: 'once\n' } });
});

it('runs no command twice after it was killed', async () => {
  const service = await startFakeService();
  const { home, project, program } = await startLinkedProgram(service);
  const command = 'echo once >> runs; sleep 300';
  const call = service.startCall('s_1', 'exec', { command });
  const runs = () => readFile(path.join(project, 'runs'), 'utf8').catch(() => '');
  await vi.waitUntil(runs);
  await program.kill('SIGKILL');

  const next = await startInside({ home, url: service.url });
  await next.signIn();
  expect(await call.result).toMatchObject({ status: 'interrupted' });
  expect(await runs()).toBe('once\n');
});

it('ends what the service no longer waits for once it is back', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  service.startCall('s_1', 'exec', { command: 'sleep 300' });
  await program.event('local_exec.event', { kind: 'request' });
  service.forgetCalls();
  service.cut();
  await vi.waitUntil(async () => {
    const { sessions } = await program.request<any>('local_exec.status');
    return sessions[0].running === 0 && sessions[0].state === 'connected';
  });
});

it('notices a connection through which nothing comes any more', async () => {
  const service = await startFakeService({ heartbeatMs: 200 });
  const { program } = await startLinked(service);
  program.events.length = 0;
  service.fallSilent(true);
  await program.link('s_1', 'offline');
  service.fallSilent(false);
  await program.request('local_exec.reconnect', {});
  await program.link('s_1', 'connected');
});

it('asks the host for another token when the service refuses this one', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  program.events.length = 0;
  service.tokens.clear();
  service.tokens.add('fresh');
  service.cut();
  await program.event('auth.required');
  await program.signIn('u_1', 'fresh');
  await program.link('s_1', 'connected');
});

it('registers anew when the service no longer knows this computer', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  program.events.length = 0;
  service.renameDevice('dev_2');
  service.cut();
  await program.event('devices.changed', { device_id: 'dev_2' });
  await program.link('s_1', 'connected');
  expect(await program.request('devices.local')).toMatchObject({ deviceId: 'dev_2' });
});

it('tells links that the service ends apart from those that pass by themselves', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  program.events.length = 0;
  service.closeLink('s_1', 'server_restart');
  await program.event('local_exec.event', { state: 'offline', reason: 'server_restart' });
  await program.link('s_1', 'connected');

  service.closeLink('s_1', 'replaced');
  await program.event('local_exec.event', { state: 'stopped', reason: 'replaced' });
  program.events.length = 0;
  // What the host asks for after a sleep doesn't take the session back from the other computer.
  expect(await program.request('local_exec.reconnect', {})).toEqual({ kicked: 0, started: 0 });
  expect(await program.request('local_exec.reconnect')).toEqual({ kicked: 0, started: 1 });
  await program.link('s_1', 'connected');
});

it('has its links again after it was killed, but not those that the user had ended', async () => {
  const service = await startFakeService();
  const { home, program } = await startLinkedProgram(service);
  await program.kill('SIGKILL');

  const second = await startInside({ home, url: service.url });
  await second.signIn();
  await second.link('s_1', 'connected');
  await second.request('local_exec.revoke', { session_id: 's_1' });
  expect((await service.frame('link_close')).data).toEqual({
    session_id: 's_1',
    reason: 'revoked',
  });
  await second.close();

  const third = await startInside({ home, url: service.url });
  await third.signIn();
  expect(await third.request('local_exec.status')).toMatchObject({
    sessions: [{ session_id: 's_1', state: 'stopped', reason: 'revoked' }],
  });
});

it('names a further folder of a project as the service has registered it', async () => {
  const service = await startFakeService();
  const { home, program } = await startLinked(service);
  const added = { project_id: 'p_1', path: home };
  expect(await program.request('local_exec.add_dir', added)).toMatchObject({ source_id: 'src_1' });
  await expect(program.request('local_exec.add_dir', added)).rejects.toMatchObject({
    code: 'CONFLICT',
  });
  const list = () => service.call('s_1', 'ls', { path: home });
  expect(await list()).toMatchObject({ status: 'succeeded' });

  service.send({ type: 'folders', data: { source_ids: ['src_1'] } });
  expect(await list()).toMatchObject({ status: 'succeeded' });
  // The user has taken it out of the project again.
  service.send({ type: 'folders', data: { source_ids: [] } });
  await vi.waitFor(async () => expect(await list()).toMatchObject({ status: 'denied' }));
  await program.request('local_exec.add_dir', added);
});

it('adds a folder only once, also when the first answer got lost', async () => {
  const service = await startFakeService();
  const { home, program } = await startLinked(service);
  const add = () => program.request('local_exec.add_dir', { project_id: 'p_1', path: home });
  service.loseAnswer();
  await expect(add()).rejects.toMatchObject({ code: 'UNAVAILABLE' });
  await vi.waitFor(add);
  const [first, ...others] = service.frames.filter(({ type }) => type === 'add_folder');
  expect(others).toEqual([first]);
});

it('never takes a further folder for the project’s own', async () => {
  const service = await startFakeService();
  const { home, project, program } = await startLinked(service);
  service.sessions.set('s_2', { project_id: 'p_2' });
  const prepare = () => program.request('local_exec.prepare', { session_id: 's_2' });
  await program.request('local_exec.add_dir', { project_id: 'p_2', path: home });
  expect(await prepare()).toMatchObject({ needs_folder: true, roots: [] });
  await program.request('local_exec.set_workdir', { project_id: 'p_2', path: project });
  expect(await prepare()).toMatchObject({ needs_folder: false, roots: [project, home] });
});
