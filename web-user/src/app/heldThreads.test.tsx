import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  HELD_THREAD_KEY_PREFIX,
  keepHeldThreadsAfterQuit,
  readHeldThread,
} from './heldThreadStorage.ts';
import { clearHeldThreads, heldThreadStore, type HeldThread } from './heldThreads.ts';

const KEY = `${HELD_THREAD_KEY_PREFIX}u1`;
const MIB = 1024 * 1024;

/** Three bytes, whatever size the file claims. */
function staged(name: string, size = 3, type = 'image/png') {
  const file = new File([new Uint8Array([1, 2, 3])], name, { type });
  return { file: Object.defineProperty(file, 'size', { value: size }), previewUrl: '' };
}

function heldThread(fields: Partial<HeldThread> = {}): HeldThread {
  const message = { clientMsgId: 'c1', text: '你好', at: '2026-01-01T00:00:00Z', staged: [] };
  return { id: 'local_1', title: 'Hi', group: 'p1', unpaid: true, msgs: [message], ...fields };
}

const withFiles = (...files: ReturnType<typeof staged>[]) =>
  heldThread({ msgs: [{ ...heldThread().msgs[0]!, staged: files }] });

const fileNames = (thread: HeldThread | null) =>
  thread?.msgs.flatMap((message) => message.staged.map(({ file }) => file.name));

/** What a page finds that opens now. */
async function stored(): Promise<HeldThread | null> {
  await vi.waitFor(() => expect(sessionStorage.getItem(KEY)).not.toBeNull());
  return readHeldThread('u1');
}

beforeEach(clearHeldThreads);

it('outlives a reload, with its files and the form', async () => {
  const thread = {
    ...withFiles(staged('a.png'), staged('b.txt', 1, 'text/plain')),
    form: { n: 1 },
  };
  const listener = vi.fn();
  const store = heldThreadStore('u1');
  store.subscribe(listener);
  store.set(thread);
  expect(listener).toHaveBeenCalledOnce();

  const found = (await stored())!;
  expect(found).toMatchObject({ id: 'local_1', group: 'p1', unpaid: true, form: { n: 1 } });
  expect(Object.keys(found)).not.toContain('resume');
  const [picture, text] = found.msgs[0]!.staged;
  expect(await picture?.file.bytes()).toEqual(new Uint8Array([1, 2, 3]));
  expect([picture?.file.type, text?.file.type]).toEqual(['image/png', 'text/plain']);
  expect([picture?.previewUrl.slice(0, 5), text?.previewUrl]).toEqual(['blob:', '']);
});

it('is still there after the desktop app was quit, until the user signs out', async () => {
  keepHeldThreadsAfterQuit(true);
  onTestFinished(() => keepHeldThreadsAfterQuit(false));
  heldThreadStore('u1').set(heldThread());
  await vi.waitFor(() => expect(localStorage.getItem(KEY)).not.toBeNull());
  sessionStorage.clear();
  expect(readHeldThread('u1')).toMatchObject({ id: 'local_1' });
  clearHeldThreads();
  expect(readHeldThread('u1')).toBeNull();
});

it('leaves out files that find no room, and goes on saying so', async () => {
  const store = heldThreadStore('u1');
  store.set(withFiles(staged('1', 1.5 * MIB), staged('2', MIB), staged('3', 0.4 * MIB)));
  const found = await stored();
  expect(fileNames(found)).toEqual(['1', '3']);
  expect(found?.lostFiles).toBe(true);

  sessionStorage.clear();
  store.set({ ...found!, resume: true });
  expect(await stored()).toMatchObject({ resume: true, lostFiles: true });
});

it('keeps the texts alone when the storage is full', async () => {
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  heldThreadStore('u1').set(withFiles(staged('a')));
  const found = await stored();
  expect(setItem).toHaveBeenCalledTimes(2);
  expect([fileNames(found), found?.lostFiles, found?.msgs[0]?.text]).toEqual([[], true, '你好']);
});

it('stores only the latest chat, and none after it was dropped', async () => {
  const store = heldThreadStore('u1');
  store.set(withFiles(staged('slow')));
  store.set(heldThread({ title: 'Newer' }));
  expect((await stored())?.title).toBe('Newer');

  store.set(withFiles(staged('slow')));
  store.clear();
  expect(store.get()).toBeNull();
  const other = heldThreadStore('u2');
  other.set(withFiles(staged('slow')));
  await vi.waitFor(() => expect(readHeldThread('u2')).not.toBeNull());
  expect((await stored())?.title).toBe('Newer');
  clearHeldThreads();
  expect(sessionStorage.getItem(KEY)).toBeNull();
});

it.each([
  'no JSON',
  'null',
  JSON.stringify({ ...heldThread(), unpaid: 'yes' }),
  JSON.stringify({ ...heldThread(), msgs: [{ clientMsgId: 'c1', text: '', at: '', files: [] }] }),
])('reads %s as no chat', (value) => {
  sessionStorage.setItem(KEY, value);
  expect(readHeldThread('u1')).toBeNull();
});
