/*
 * Checks what of a held chat survives a reload: its words, its files and the note that some were
 * lost. `open` gives a live store together with `reload`, which builds a second store over the
 * same fake storage, so expectations on `reload` see what was stored and not what the first store
 * holds in memory.
 */
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { heldThreadStore, type HeldThread, type HeldThreadStore } from './heldThreads.ts';
import { typedOf } from './typed/index.ts';

const MIB = 1024 * 1024;

/**
 * The preview address is empty even for pictures, so a `blob:` address found after a reload must
 * have been made while restoring.
 */
const staged = (name: string, size = 3, type = 'image/png') => ({
  file: new File([new Uint8Array(size).fill(1)], name, { type }),
  previewUrl: '',
});

function heldThread(fields: Partial<HeldThread> = {}): HeldThread {
  const message = { clientMsgId: 'c1', text: '你好', at: '2026-01-01T00:00:00Z', staged: [] };
  return { id: 'local_1', title: 'Hi', group: 'p1', unpaid: true, msgs: [message], ...fields };
}

const withFiles = (...files: ReturnType<typeof staged>[]) =>
  heldThread({ msgs: [{ ...heldThread().msgs[0]!, staged: files }] });

const fileNames = (thread: HeldThread | null) =>
  thread?.msgs.flatMap((message) => message.staged.map(({ file }) => file.name));

/** The user's store, and what the next page finds. */
async function open() {
  const storage = createFakeStorage();
  async function load(page: PlatformStorage): Promise<HeldThreadStore> {
    const typed = typedOf(page);
    await typed.ready;
    return heldThreadStore(typed, 'u1');
  }
  // The spread gives an object of another identity with the same functions, so nothing kept for
  // the first object is found again by it.
  return { store: await load(storage), reload: async () => (await load({ ...storage })).get() };
}

beforeEach(() => sessionStorage.clear());

it('outlives a reload, with its files and the form', async () => {
  const { store, reload } = await open();
  const listener = vi.fn();
  store.subscribe(listener);
  const thread = {
    ...withFiles(staged('a.png'), staged('b.txt', 1, 'text/plain')),
    form: { n: 1 },
  };
  store.set(thread);
  expect(listener).toHaveBeenCalled();
  expect(store.get()).toBe(thread);

  expect(await reload(), 'its words are safe at once').toMatchObject({ id: 'local_1' });
  // `set` stores the words first and counts files not yet read as lost. The flag goes once the
  // files have been read and the chat is stored a second time.
  await vi.waitFor(async () => expect((await reload())?.lostFiles).toBeUndefined());
  const found = (await reload())!;
  expect(found).toMatchObject({ id: 'local_1', group: 'p1', unpaid: true, form: { n: 1 } });
  // `toMatchObject` passes over extra keys, so the absence of `resume` needs its own check.
  expect(Object.keys(found)).not.toContain('resume');
  const [picture, text] = found.msgs[0]!.staged;
  expect(await picture?.file.bytes()).toEqual(new Uint8Array([1, 1, 1]));
  expect([picture?.file.type, text?.file.type]).toEqual(['image/png', 'text/plain']);
  expect([picture?.previewUrl.slice(0, 5), text?.previewUrl]).toEqual(['blob:', '']);

  store.clear();
  expect([store.get(), await reload()]).toEqual([null, null]);
});

it('stores no large files, and goes on saying so', async () => {
  const { store, reload } = await open();
  // The limit is 2 MiB for the chat. The first file leaves 0.5 MiB, the second doesn't fit and is
  // skipped, and the third still fits in what is left.
  store.set(withFiles(staged('1', 1.5 * MIB), staged('2', MIB), staged('3', 0.4 * MIB)));
  expect(fileNames(store.get())).toEqual(['1', '2', '3']);
  await vi.waitFor(async () => expect(fileNames(await reload())).toEqual(['1', '3']));
  const found = await reload();
  expect(found?.lostFiles).toBe(true);

  // The chat found has just the two files that fit, so no file is missing this time. Only
  // `lostFiles` carries the earlier loss into the next stored copy.
  store.set({ ...found!, resume: true });
  await vi.waitFor(async () => expect(fileNames(await reload())).toEqual(['1', '3']));
  expect(await reload()).toMatchObject({ resume: true, lostFiles: true });
});

/**
 * A chat as JSON text with its file as a data address. `JSON.stringify` drops the undefined
 * `staged`, and `msg` can spoil a field: a `lost` that isn't a number makes the whole chat
 * unreadable.
 */
const older = (msg = {}) => {
  const { msgs, ...thread } = heldThread();
  const files = [{ name: 'a.txt', type: 'text/plain', data: 'data:text/plain;base64,SGk=' }];
  return JSON.stringify({
    ...thread,
    msgs: [{ ...msgs[0], staged: undefined, files, lost: 0, ...msg }],
  });
};

it.each([
  { stored: older(), files: ['a.txt'] },
  { stored: older({ lost: 'none' }), files: undefined },
  { stored: 'no JSON', files: undefined },
])('finds $files in what an older version has stored', async ({ stored, files }) => {
  // Has to be there before `open`, because loading takes the old entry over. It is removed even
  // when it can't be read.
  sessionStorage.setItem('qd.heldThread:u1', stored);
  const { reload } = await open();
  expect(fileNames(await reload())).toEqual(files);
  expect(sessionStorage.getItem('qd.heldThread:u1')).toBeNull();
});
