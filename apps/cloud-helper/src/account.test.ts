import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, it, vi } from 'vitest';
import { startFakeService } from './testing/fakeService.ts';
import { startInside, startLinked, startLinkedProgram } from './testing/startLinked.ts';
import { makeHome, startProgram } from './testing/startProgram.ts';

it('tells what it does not do instead of pretending', async () => {
  const { home } = await makeHome();
  const program = await startProgram({ home });
  const codeOf = (method: string, params?: object) =>
    program.request(method, params).then(
      () => 'done',
      ({ code }: { code: string }) => code,
    );

  expect(await codeOf('local_exec.status')).toBe('SIGNED_OUT');
  await program.signIn();
  const folder = { project_id: 'p_1', path: home };
  expect({
    localRun: await codeOf('local_run.start', { session_id: 's_1' }),
    handoff: await codeOf('handoff.start', { session_id: 's_1', to_side: 'local' }),
    sync: await codeOf('sync.pause', { sync_folder_id: 'f', paused: true }),
    syncedFolder: await codeOf('sync.authorize_folder', { ...folder, origin: 'settings' }),
    localFolder: await codeOf('sync.authorize_folder', { ...folder, origin: 'local_run' }),
    missingFolder: await codeOf('local_exec.set_workdir', { ...folder, path: '/no/such' }),
    inherited: await codeOf('constructor'),
  }).toEqual({
    localRun: 'HARNESS_NOT_HOSTABLE',
    handoff: 'NO_LOCAL_RUN',
    sync: 'UNSUPPORTED',
    syncedFolder: 'UNSUPPORTED',
    localFolder: 'done',
    missingFolder: 'FOLDER_UNREADABLE',
    inherited: 'UNSUPPORTED',
  });
});

it('keeps what one user allows from the next, and ends what ran for the first', async () => {
  const service = await startFakeService();
  const { project, program } = await startLinked(service);
  const command = 'while true; do date +%N > beat; sleep 0.1; done';
  await service.call('s_1', 'exec', { command, background: true });
  const beat = path.join(project, 'beat');
  await vi.waitUntil(() => readFile(beat, 'utf8').catch(() => ''));

  await program.request('auth.clear');
  await program.link('s_1', 'stopped');
  await program.signIn('u_2');
  expect(await program.request('local_exec.policy')).toMatchObject({ exec_enabled: false });
  expect(await program.request('sync.status')).toMatchObject({ folders: [] });
  expect(await program.request('local_exec.status')).toEqual({ sessions: [] });
  await program.request('devices.register', {});
  expect(await program.request('local_exec.prepare', { session_id: 's_1' })).toMatchObject({
    exec_here: true,
    needs_folder: true,
    granted: false,
    roots: [],
  });
  await expect(program.request('local_exec.start', { session_id: 's_1' })).rejects.toMatchObject({
    code: 'LOCAL_EXEC_NEED_FOLDER',
  });
  await expect
    .poll(async () => {
      const before = await readFile(beat, 'utf8');
      await new Promise((resolve) => setTimeout(resolve, 500));
      return (await readFile(beat, 'utf8')) === before;
    })
    .toBe(true);

  // Back again, the first user finds everything as it was.
  program.events.length = 0;
  await program.signIn('u_1');
  await program.link('s_1', 'connected');
  expect(await service.call('s_1', 'ls', { path: '.' })).toMatchObject({ status: 'succeeded' });
});

it('allows nothing after its file was damaged', async () => {
  const service = await startFakeService();
  const { home, dataDir, program } = await startLinkedProgram(service);
  await program.kill('SIGTERM');
  const [name = ''] = await readdir(path.join(dataDir, 'accounts'));
  await writeFile(path.join(dataDir, 'accounts', name), '{"policy":{"exec_ena');

  const next = await startInside({ home, url: service.url });
  await next.signIn();
  expect(await next.request('local_exec.policy')).toMatchObject({ exec_enabled: false });
});

it('stops every link when execution is turned off, and starts them when it is back on', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  const call = service.startCall('s_1', 'exec', { command: 'sleep 300' });
  await program.event('local_exec.event', { kind: 'request' });

  await program.request('local_exec.policy_set', { exec_enabled: false });
  await program.event('local_exec.event', { state: 'stopped', reason: 'exec_disabled' });
  expect(await call.result).toMatchObject({ status: 'interrupted' });
  expect((await service.frame('policy')).data).toMatchObject({ exec_enabled: false });
  expect(await service.call('s_1', 'read', { path: 'x' })).toMatchObject({
    error: { code: 'not_linked' },
  });
  await expect(program.request('local_exec.start', { session_id: 's_1' })).rejects.toMatchObject({
    code: 'LOCAL_EXEC_NOT_AUTHORIZED',
  });

  program.events.length = 0;
  await program.request('local_exec.policy_set', { exec_enabled: true });
  await program.link('s_1', 'connected');
});

it('works in the selected folders alone once the user has selected some', async () => {
  const service = await startFakeService();
  const { home, project, program } = await startLinked(service);
  const other = path.join(home, 'other');
  await mkdir(other);
  const policy = { exec_scope: 'custom', exec_roots: [other] };
  await program.request('local_exec.policy_set', policy);
  await program.event('local_exec.event', { state: 'stopped', reason: 'outside_scope' });
  expect(await program.request('local_exec.prepare', { session_id: 's_1' })).toMatchObject({
    granted: false,
    needs_folder: false,
    outside_scope: true,
  });

  program.events.length = 0;
  await program.request('local_exec.policy_set', { exec_roots: [other, project] });
  await program.link('s_1', 'connected');
  expect(await service.call('s_1', 'ls', { path: other })).toMatchObject({ status: 'succeeded' });
});

it('asks for another folder once the project’s own has gone', async () => {
  const service = await startFakeService();
  const { home, project, program } = await startLinked(service);
  const moved = path.join(home, 'moved');
  await rename(project, moved);
  expect(await service.call('s_1', 'ls', { path: '.' })).toMatchObject({
    error: { code: 'folder_missing' },
  });
  await program.event('local_exec.event', { state: 'stopped', reason: 'folder_missing' });
  await expect(program.request('local_exec.start', { session_id: 's_1' })).rejects.toMatchObject({
    code: 'LOCAL_EXEC_NEED_FOLDER',
  });

  program.events.length = 0;
  await program.request('local_exec.set_workdir', { project_id: 'p_1', path: moved });
  await program.link('s_1', 'connected');
  expect(await service.call('s_1', 'ls', { path: '.' })).toMatchObject({ status: 'succeeded' });
});

it('gives a chat outside any project a folder of its own', async () => {
  const service = await startFakeService();
  const { dataDir, program } = await startLinked(service);
  service.sessions.set('s_chat', { standalone: true });
  const own = path.join(dataDir, 'harness/chats/s_chat');
  expect(await program.request('local_exec.prepare', { session_id: 's_chat' })).toMatchObject({
    standalone: true,
    project_id: null,
    roots: [own],
    granted: false,
  });
  await program.request('local_exec.start', { session_id: 's_chat' });
  const prepared = await program.request('local_exec.prepare', { session_id: 's_chat' });
  expect(prepared).toMatchObject({ granted: true });
  await program.link('s_chat', 'connected');
  const { output } = await service.call('s_chat', 'exec', { command: 'touch x; cat x; pwd' });
  expect(output?.text).toBe(`${own}\n`);
  await expect(
    program.request('local_exec.start', { session_id: '../accounts' }),
  ).rejects.toMatchObject({ code: 'INVALID_ARGUMENT' });
});

it('gives commands the variables of the policy, but keeps no secret in clear', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  const env_overrides = { STAGE: 'test', TOOLS: '${HOME}/tools:${STAGE}' };
  await program.request('local_exec.policy_set', { env_overrides });
  const { output } = await service.call('s_1', 'exec', { command: 'echo "$TOOLS"' });
  expect(output?.text).toMatch(/\/tools:test\n$/);
  await expect(
    program.request('local_exec.policy_set', { env_overrides: { API_KEY: 'abc' } }),
  ).rejects.toMatchObject({ details: { reason: 'plaintext_secret' } });
});

it('stops what runs for a session without ending its link', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  const command = 'sleep 300';
  await service.call('s_1', 'exec', { command: 'npm run dev; sleep 300', background: true });
  // Quitting the app would cut it off, and the user has to see what.
  const isBusy = async () => (await program.request<any>('harness.running')).sessions;
  const linkNow = async () => (await program.request<any>('local_exec.status')).sessions[0];
  expect(await isBusy()).toEqual([{ sessionId: 's_1', busy: true }]);
  expect((await linkNow()).requests).toMatchObject([
    { summary: 'npm run dev; sleep 300', status: 'running' },
  ]);

  const call = service.startCall('s_1', 'exec', { command });
  await vi.waitUntil(async () => {
    const { running, background } = await linkNow();
    return running === 1 && background === 1;
  });

  const answer = program.request('local_exec.cancel', { session_id: 's_1', kill_background: true });
  expect(await answer).toEqual({ cancelled: 1, background_killed: 1 });
  expect(await call.result).toMatchObject({ status: 'cancelled' });
  await vi.waitUntil(async () => (await isBusy()).length === 0);
  expect((await linkNow()).requests).toMatchObject([{ status: 'cancelled' }, {}]);
  expect(await service.call('s_1', 'ls', { path: '.' })).toMatchObject({ status: 'succeeded' });
});

it('tells of its links in a line that the host takes, however much the chats have done', async () => {
  const service = await startFakeService();
  const { program } = await startLinked(service);
  const ids = Array.from({ length: 10 }, (_, index) => `s_${index + 1}`);
  for (const id of ids) {
    service.sessions.set(id, { project_id: 'p_1' });
    await program.request('local_exec.start', { session_id: id });
    await program.link(id, 'connected');
    const calls = Array.from({ length: 200 }, () =>
      service.call(id, 'read', { path: '\n'.repeat(1_000) }),
    );
    await Promise.all(calls);
  }
  const { sessions } = await program.request<{ sessions: any[] }>('local_exec.status');
  expect(sessions.map(({ session_id }) => session_id)).toEqual(ids);
  expect(sessions.at(-1).requests).toHaveLength(200);
  expect(JSON.stringify(sessions).length).toBeLessThan(4 * 1024 * 1024);
});
