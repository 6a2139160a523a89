import { expect, it, vi } from 'vitest';
import { startFakeService } from '../testing/fakeService.ts';
import { startInside, startLinked } from '../testing/startLinked.ts';

/** A computer on which the tools of two chats work, in one project. */
async function startComputer() {
  const service = await startFakeService();
  const { home, program: first } = await startLinked(service);
  service.sessions.set('s_2', { project_id: 'p_1' });
  let program: Pick<typeof first, 'request' | 'close'> = first;
  let deviceId = 'client_1';

  /** What happens without the user: pages ask for whatever runs, and the computer wakes up. */
  async function goOn(): Promise<void> {
    for (const session_id of ['s_1', 's_2']) {
      await program.request('local_exec.start', { session_id }).catch(() => {});
    }
    await program.request('local_exec.reconnect', {});
  }

  const reconnect = (params?: object) => program.request('local_exec.reconnect', params);
  const allow = (exec_enabled: boolean) =>
    program.request('local_exec.policy_set', { exec_enabled });
  const steps = {
    end: () => program.request('local_exec.revoke', { session_id: 's_1' }),
    'bring it back': () => reconnect({ session_id: 's_1' }),
    'bring the other back': () => reconnect({ session_id: 's_2' }),
    'bring all back': () => reconnect(),
    async 'allow anew'() {
      await allow(false);
      await allow(true);
    },
    async restart() {
      await program.close();
      const next = await startInside({ home, url: service.url, deviceId });
      await next.signIn();
      await next.request('devices.register');
      program = next;
    },
    /** The user removes the computer and signs in again. It is another one for the service. */
    async remove() {
      deviceId = 'client_2';
      service.renameDevice('dev_2');
      await steps.restart();
    },
  };
  await goOn();

  return {
    async take(step: keyof typeof steps): Promise<void> {
      await steps[step]();
      await goOn();
    },
    /** The chats whose tools work here in the end. */
    async working(): Promise<string[]> {
      await vi.waitUntil(async () => {
        const { sessions } = await program.request<any>('local_exec.status');
        return sessions.every(({ state }: any) => state === 'connected' || state === 'stopped');
      });
      const calls = ['s_1', 's_2'].map(async (id) => {
        const { status } = await service.call(id, 'ls', { path: '.' });
        return status === 'succeeded' ? [id] : [];
      });
      return (await Promise.all(calls)).flat();
    },
  };
}

type Step = Parameters<Awaited<ReturnType<typeof startComputer>>['take']>[0];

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
  for (const step of steps) await computer.take(step);
  expect(await computer.working()).toEqual(working);
});
