import { expect, it, onTestFinished, vi } from 'vitest';
import { createHelper, type Helper } from '../helper.ts';
import { startFakeService } from '../testing/fakeService.ts';
import { initParams, makeHome } from '../testing/startProgram.ts';

/** A computer on which the tools of two chats work, in one project. */
async function startComputer() {
  const service = await startFakeService();
  const { home, project } = await makeHome();
  let client_device_id = 'client_1';
  let helper: Helper;
  const ask = (method: string, params?: object) => helper.call(method, params as never);

  async function start(): Promise<void> {
    helper = createHelper({ version: '1', emit() {}, onShutdown() {} });
    await ask('helper.init', { ...initParams(home, service.url), client_device_id });
    await ask('auth.set', { access_token: 'token', user_id: 'u_1', expires_at: Infinity });
    await ask('devices.register');
  }

  /** What happens without the user: pages ask for whatever runs, the computer wakes up. */
  async function goOn(): Promise<void> {
    for (const session_id of ['s_1', 's_2']) {
      await ask('local_exec.start', { session_id }).catch(() => {});
    }
    await ask('local_exec.reconnect', {});
  }

  const allow = (exec_enabled: boolean) => ask('local_exec.policy_set', { exec_enabled });
  const steps = {
    end: () => ask('local_exec.revoke', { session_id: 's_1' }),
    'bring it back': () => ask('local_exec.reconnect', { session_id: 's_1' }),
    'bring the other back': () => ask('local_exec.reconnect', { session_id: 's_2' }),
    'bring all back': () => ask('local_exec.reconnect'),
    async 'allow anew'() {
      await allow(false);
      await allow(true);
    },
    async restart() {
      helper.close();
      await start();
    },
    /** The user removes the computer and signs in again. It is another one for the service. */
    async remove() {
      client_device_id = 'client_2';
      service.renameDevice('dev_2');
      await steps.restart();
    },
  };

  service.sessions.set('s_1', { project_id: 'p_1' }).set('s_2', { project_id: 'p_1' });
  await start();
  onTestFinished(() => helper.close());
  await ask('local_exec.set_workdir', { project_id: 'p_1', path: project });
  await allow(true);
  await goOn();
  return {
    steps,
    goOn,
    /** The chats whose tools work here in the end. */
    async working(): Promise<string[]> {
      const { sessions } = (await ask('local_exec.status')) as any;
      const open = sessions.filter(({ state }: any) => state !== 'stopped');
      await vi.waitFor(async () => {
        const now = (await ask('local_exec.status')) as any;
        expect(now.sessions.some(({ state }: any) => state === 'connecting')).toBe(false);
      });
      const calls = open.map(({ session_id }: any) =>
        service.call(session_id, 'ls', { path: '.' }),
      );
      const results = await Promise.all(calls);
      expect(results.map(({ status }) => status)).toEqual(open.map(() => 'succeeded'));
      return open.map(({ session_id }: any) => session_id);
    },
  };
}

type Step = keyof Awaited<ReturnType<typeof startComputer>>['steps'];

it.each<{ steps: Step[]; working: string[] }>([
  { steps: [], working: ['s_1', 's_2'] },
  { steps: ['restart'], working: ['s_1', 's_2'] },
  { steps: ['end'], working: ['s_2'] },
  { steps: ['end', 'restart'], working: ['s_2'] },
  { steps: ['end', 'allow anew'], working: ['s_2'] },
  { steps: ['end', 'bring the other back'], working: ['s_2'] },
  { steps: ['end', 'bring all back', 'restart'], working: ['s_2'] },
  { steps: ['end', 'bring it back'], working: ['s_1', 's_2'] },
  { steps: ['end', 'restart', 'bring it back', 'restart'], working: ['s_1', 's_2'] },
  { steps: ['remove'], working: [] },
  { steps: ['remove', 'bring all back', 'restart'], working: [] },
  { steps: ['remove', 'allow anew'], working: ['s_1', 's_2'] },
  { steps: ['end', 'remove', 'allow anew'], working: ['s_2'] },
])('after $steps, the tools of $working work here', async ({ steps, working }) => {
  const computer = await startComputer();
  for (const step of steps) {
    await computer.steps[step]();
    await computer.goOn();
  }
  expect(await computer.working()).toEqual(working);
});
