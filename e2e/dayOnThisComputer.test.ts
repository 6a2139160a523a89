import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome } from '../apps/cloud-helper/src/testing/startProgram.ts';
import { openApp } from './desktop-app/openApp.ts';

/** All that a user sees on the way, with the program, the app and the service that they use. */
it('plays a day with a task that works on this computer, and says at each step what is so', async () => {
  const { home, project } = await makeHome();
  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const app = await openApp(service, home);
  const { invoke, evaluate, request, press, pressInPage, willPick, run } = app;

  const see = (text: string) =>
    vi.waitFor(async () => expect(await evaluate('document.body.innerText')).toContain(text));
  const click = (selector: string) =>
    vi.waitFor(() => evaluate(`document.querySelector(${JSON.stringify(selector)}).click()`));
  const goTo = (route: string) => evaluate(`location.hash = '#${route}'`);
  const lines = async () =>
    (await readFile(path.join(project, 'runs'), 'utf8').catch(() => '')).split('\n').slice(0, -1);

  // Link a folder.
  await willPick(project);
  const { token, pathHash } = await invoke('projects:pickLocalFolder');
  const local_device_id: string = await vi.waitUntil(
    async () => (await request('devices.local').catch(() => null))?.deviceId,
  );
  const place = { run_location: 'local', local_path_hash: pathHash, local_device_id };
  const { project_id } = await client.call('project.CreateProject', { name: 'Cart', ...place });
  await invoke('projects:bindLocalFolder', { token, projectId: project_id });

  // A first task, before anything is allowed here.
  const { machines } = await client.call('machine.ListMachines', {});
  const { machine_id = '' } =
    machines.find(({ device_id }: any) => device_id === local_device_id) ?? {};
  const { session_id } = await client.call('session.CreateSession', {
    project_id,
    exec_machine_id: machine_id,
    permission_mode: 'ask',
  });
  const stateOf = async () => (await client.call('session.GetSession', { session_id })).state;
  let count = 0;
  async function say(text: string): Promise<void> {
    count += 1;
    await client.call('session.SendMessage', { session_id, clientMsgId: `m${count}`, text });
  }
  await goTo(`/sessions/${session_id}`);
  await vi.waitUntil(() => evaluate(`document.querySelector('.run-place') !== null`));
  await say('#run echo $PPID >> runs');
  await see('Execution isn’t allowed on this computer yet');

  // Allow it, where the question leads. The task goes on by itself, and asks before it runs a command.
  await pressInPage('Open Machines & access');
  await see('Cloud agents can run tools on this machine');
  await click('[role=switch][aria-label="Allow execution"]:enabled');
  await press('Allow to run');
  await vi.waitFor(async () => expect(await stateOf()).toBe('waiting'));
  expect(await lines()).toEqual([]);
  await goTo(`/sessions/${session_id}`);
  await see('Allow running a command on your device?');
  const allow = `[...document.querySelectorAll('[data-cu-dock] button')]
    .find(({ textContent }) => textContent === 'Allow')?.click()`;
  // What has just come takes no press yet.
  await vi.waitFor(async () => {
    await evaluate(allow);
    expect(await stateOf()).not.toBe('waiting');
  });
  await see('Done on your computer');
  const [pid = ''] = await lines();

  // Cut the network in the middle of a command.
  await client.call('session.SetPermissionMode', { session_id, permission_mode: 'auto' });
  await say('#run echo cut >> runs; sleep 3; echo over >> runs');
  await vi.waitFor(async () => expect(await lines()).toHaveLength(2));
  service.switches.cutMachines();
  await vi.waitFor(async () => expect(await stateOf()).toBe('idle'));
  expect(await lines()).toEqual([pid, 'cut', 'over']);

  // Kill the program in the middle of a command.
  await say('#run echo killed >> runs; sleep 300');
  await vi.waitFor(async () => expect(await lines()).toHaveLength(4));
  process.kill(Number(pid), 'SIGKILL');
  await see('This step was interrupted on your computer');
  expect(await lines()).toEqual([pid, 'cut', 'over', 'killed']);

  // Quit in the middle of a command: the app says what would end, and ends it.
  await say('#run echo $$ >> runs; sleep 300');
  await vi.waitFor(async () => expect(await lines()).toHaveLength(5));
  await run(({ shell }) => shell.app.quit());
  await see('A task is still running on this computer');
  await see('echo $$ >> runs; sleep 300');
  await pressInPage('Quit now');
  await app.exited;
  const running = execFileSync('ps', ['-e', '-o', 'pid=']).toString().split('\n').map(Number);
  expect(running).not.toContain(Number((await lines()).at(-1)));
  await vi.waitFor(async () => expect(await stateOf()).toBe('paused'));

  // Remove the computer.
  await client.call('machine.RevokeMachine', { machine_id });
  const left = await client.call('machine.ListMachines', {});
  expect(left.machines.find((machine: any) => machine.machine_id === machine_id)).toMatchObject({
    status: 'revoked',
  });
});
