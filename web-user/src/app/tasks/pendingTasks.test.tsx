import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '../appServices.ts';
import { resetApp } from '../appReset.ts';
import { typedOf } from '../typed/index.ts';
import type { PendingTask } from './pendingTask.ts';
import { pendingTasksOf } from './pendingTasks.ts';
import { isStorable } from './storedTask.ts';

const MIB = 1024 * 1024;

const staged = (name: string, size = 3, type = 'image/png') => ({
  file: new File([new Uint8Array(size).fill(1)], name, { type }),
  previewUrl: '',
});
const task = (fields: Partial<PendingTask> = {}, ...files: ReturnType<typeof staged>[]) => ({
  ...{ id: 't1', group: 'p1', form: { n: 1 }, status: 'waiting' as const, pressedAt: Date.now() },
  msgs: [{ clientMsgId: 'm1', text: '你好', at: '', staged: files }],
  ...fields,
});

/** The user's tasks, and what the next page finds. */
async function open(storage = createFakeStorage()) {
  async function load(page: typeof storage, userId = 'u1') {
    await typedOf(page).ready;
    const app = { platform: { storage: page } } as unknown as AppServices;
    return { app, tasks: pendingTasksOf(app, userId) };
  }
  return {
    ...(await load(storage)),
    reload: async (userId?: string) => (await load({ ...storage }, userId)).tasks.get(),
  };
}

beforeEach(() => sessionStorage.clear());

it('outlives a reload with its files, for its own user', async () => {
  const { app, tasks, reload } = await open();
  tasks.put(task({}, staged('a.png'), staged('b.txt', 1, 'text/plain')));
  expect(await reload(), 'its words are safe at once').toMatchObject([{ id: 't1' }]);
  await vi.waitFor(async () => expect((await reload())[0]?.status).toBe('waiting'));
  const [found] = await reload();
  const [picture, text] = found!.msgs[0]!.staged;
  expect(await picture?.file.bytes()).toEqual(new Uint8Array([1, 1, 1]));
  expect([picture?.previewUrl.slice(0, 5), text?.previewUrl]).toEqual(['blob:', '']);
  expect(await reload('u2')).toEqual([]);

  await resetApp(app);
  expect(tasks.get()).toEqual([]);
});

it('stores no large files, and says what was lost instead of sending the rest', async () => {
  const { tasks, reload } = await open();
  const large = task({}, staged('1', 1.5 * MIB), staged('2', MIB), staged('3', 0.4 * MIB));
  tasks.put(large);
  expect([isStorable(large), isStorable(task())]).toEqual([false, true]);
  const names = async () => (await reload())[0]?.msgs[0]?.staged.map(({ file }) => file.name);
  await vi.waitFor(async () => expect(await names()).toEqual(['1', '3']));
  const lost = { status: 'failed', why: { en: 'Some files were lost and won’t be sent' } };
  expect(await reload()).toMatchObject([lost]);
});

it('goes on with what was on its way for as long as the user expects it', async () => {
  const { tasks, reload } = await open();
  const before = Date.now() - 10 * 60_000;
  tasks.put(task({ id: 'long ago', status: 'sending', pressedAt: before }));
  tasks.put(task({ id: 'never out', pressedAt: before + 1 }));
  tasks.put(task({ id: 'just now', status: 'sending' }));
  tasks.put(task({ id: 'there', isDelivered: true }));
  expect((await reload()).map(({ id, status }) => [id, status])).toEqual([
    ['long ago', 'failed'],
    ['never out', 'waiting'],
    ['just now', 'waiting'],
  ]);
});

it('takes over what older versions have left, once', async () => {
  const files = [{ name: 'a.txt', type: 'text/plain', data: 'data:text/plain;base64,SGk=' }];
  const older = (id: string, form: object) => ({
    ...{ id, title: '', group: '', unpaid: false, form },
    msgs: [{ clientMsgId: id, text: 'Build it', at: '', files, lost: 0 }],
  });
  const held = older('held', { picked: { harness: 'codex' }, permission: 'auto' });
  sessionStorage.setItem('qd.heldThread:u1', JSON.stringify(held));
  const sent = older('sent', { createKey: 'k1', home: '/' });
  sessionStorage.setItem('qd.heldThread:pending:u1', JSON.stringify(sent));
  const { tasks, reload } = await open();
  // Nobody knows with what the other one was to run.
  expect(tasks.get()).toMatchObject([
    { id: 'sent', status: 'editing', msgs: [{ text: 'Build it' }] },
    { id: 'held', status: 'waiting', msgs: [{ staged: [{ file: { name: 'a.txt' } }] }] },
  ]);
  expect([(await reload()).length, sessionStorage.getItem('qd.heldThread:u1')]).toEqual([2, null]);
});
