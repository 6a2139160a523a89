import { execFileSync } from 'node:child_process';
import { mkdir, readFile, readlink } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { CURRENT_LINK, makeCurrent, versionFolder } from '@qd/desktop/main/updates/installedApp.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome } from '../apps/cloud-helper/src/testing/startProgram.ts';
import { publish } from '../tools/package.ts';
import { linkFolder } from './desktop-app/linkFolder.ts';
import { openApp, startApp } from './desktop-app/openApp.ts';
import { signInQuickly } from './desktop-app/signIn.ts';
import type { OwnUpdates } from './desktop-app/ownUpdates.ts';
import { openElsewhere } from './openElsewhere.ts';
import { newKeys, serveFeed } from './updateFeed.ts';

/** An app that is installed in the home folder, with a newer version in its feed. */
async function installApp(home: string) {
  const { updateKey, signingKey } = newKeys();
  const feed = path.join(home, 'feed');
  const installed = { root: path.join(home, 'app'), version: '1.2.3' };
  const next = { root: path.join(home, 'next/app'), version: '1.2.4' };
  for (const app of [installed, next]) {
    await mkdir(versionFolder(app, app.version), { recursive: true });
    makeCurrent(app, app.version);
  }
  await publish(next, feed, signingKey);
  const url = await serveFeed(feed);
  return {
    /** What has the current version run. */
    async env() {
      const version = path.basename(await readlink(path.join(installed.root, CURRENT_LINK)));
      const updates: OwnUpdates = {
        installed: { ...installed, version },
        feed: url,
        publicKey: updateKey,
      };
      return { QD_TEST_UPDATES: JSON.stringify(updates) };
    },
  };
}

function isRunning(pid: string | undefined): boolean {
  const ids = execFileSync('ps', ['-e', '-o', 'pid=']).toString().split('\n');
  return ids.some((id) => id.trim() === pid);
}

/** All that a user sees on the way, with the program, the app and the service that they use. */
it('plays a day with a task that works on this computer, and says at each step what is so', async () => {
  const { home, project } = await makeHome();
  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const installed = await installApp(home);
  const first = await openApp(service, home, await installed.env());
  let app: Awaited<ReturnType<typeof startApp>> = first;

  const see = (...texts: string[]) =>
    vi.waitFor(async () => {
      const text = await app.evaluate('document.body.innerText');
      for (const each of texts) expect(text).toContain(each);
    });
  const goTo = (route: string) => app.evaluate(`location.hash = '#${route}'`);
  const lines = async () =>
    (await readFile(path.join(project, 'runs'), 'utf8').catch(() => '')).split('\n').slice(0, -1);

  // Link a folder, and begin a first task before anything is allowed here.
  const { project_id, machine_id, name } = await linkFolder(first, client, project);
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
  /** Has the agent run a command. Gives the line that it begins with. */
  async function begin(command: string): Promise<string | undefined> {
    const { length } = await lines();
    await say(`#run ${command}`);
    return vi.waitUntil(async () => (await lines())[length]);
  }
  await goTo(`/sessions/${session_id}`);
  await vi.waitUntil(() => app.evaluate(`document.querySelector('.run-place') !== null`));
  await say('#run echo $PPID >> runs');
  await see('Execution isn’t allowed on this computer yet');

  // Allow it, where the question leads. The task goes on by itself, and asks before it runs a command.
  await app.pressInPage('Open Machines & access');
  await see('Cloud agents can run tools on this machine');
  await vi.waitFor(() =>
    app.evaluate(`document.querySelector('[aria-label="Allow execution"]:enabled').click()`),
  );
  await app.press('Allow to run');
  await vi.waitFor(async () => expect(await stateOf()).toBe('waiting'));
  expect(await lines()).toEqual([]);
  await goTo(`/sessions/${session_id}`);
  await see('Allow running a command on your device?');
  await app.pressInPage('Allow');
  await see('Done on your computer');
  const [pid = ''] = await lines();

  // Cut the network in the middle of a command.
  await client.call('session.SetPermissionMode', { session_id, permission_mode: 'auto' });
  await begin('echo cut >> runs; sleep 1; echo over >> runs');
  service.switches.cutMachines();
  await vi.waitFor(async () => expect(await stateOf()).toBe('idle'));
  expect(await lines()).toEqual([pid, 'cut', 'over']);

  // Kill the program in the middle of a command.
  await begin('echo killed >> runs; sleep 300');
  process.kill(Number(pid), 'SIGKILL');
  await see('This step was interrupted on your computer');
  expect(await lines()).toEqual([pid, 'cut', 'over', 'killed']);

  // Update in the middle of a command: the restart waits for it.
  const command = await begin('echo $$ >> runs; sleep 300');
  await goTo('/settings/general');
  await app.pressInPage('Check for updates');
  await app.pressInPage('Restart to update');
  await see('Tolvenar Cloud 1.2.4 is ready', 'Local tasks are still running');
  await app.pressInPage('Restart after tasks');
  await see('Waiting for “');

  // Quit instead: the app says what would end, and ends it.
  await app.run(({ shell }) => shell.app.quit());
  await see('A task is still running on this computer', 'echo $$ >> runs; sleep 300');
  await app.pressInPage('Quit now');
  await app.exited;
  expect(isRunning(command)).toBe(false);

  // The next start is that of the new version. Elsewhere the task waits for it, and goes on.
  const elsewhere = await openElsewhere(service, `/sessions/${session_id}`);
  await elsewhere.getByText('This turn is paused and continues automatically').waitFor();
  app = await startApp(service, home, await installed.env());
  await see('Updated to 1.2.4');
  await vi.waitFor(async () => expect(await stateOf()).toBe('idle'));
  expect(await lines()).toEqual([pid, 'cut', 'over', 'killed', command]);

  // Remove the computer from that other one, in the middle of a command.
  const lastCommand = await begin('echo $$ >> runs; sleep 300');
  const press = (label: string) => elsewhere.getByRole('button', { name: label }).last().click();
  const goThere = (route: string) => elsewhere.evaluate((to) => (location.hash = to), `#${route}`);
  await goThere('/settings/machines');
  const row = elsewhere
    .getByRole('list', { name: 'Machines' })
    .getByRole('listitem')
    .filter({ hasText: name });
  await row.getByRole('button').click();
  await press('Remove device');
  await elsewhere.getByRole('dialog').waitFor();
  await press('Remove device');
  await row.getByText('Removed').waitFor();
  await see('This device was removed');
  await vi.waitFor(() => expect(isRunning(lastCommand)).toBe(false));
  await goThere(`/sessions/${session_id}`);
  await elsewhere.getByText('The device running this task was removed, so this turn').waitFor();
  await elsewhere.getByRole('button', { name: 'Run environment: Device removed' }).waitFor();
  await elsewhere.getByPlaceholder('Device removed').waitFor();
  await press('Continue in the cloud');
  await press('Project: No project');
  await elsewhere.getByText('The device this project is on was removed').waitFor();

  // Whoever signs in there again is asked anew before an agent works there.
  await signInQuickly(app);
  await vi.waitFor(async () => {
    expect(await app.request('local_exec.policy')).toMatchObject({ exec_enabled: false });
  });
});
