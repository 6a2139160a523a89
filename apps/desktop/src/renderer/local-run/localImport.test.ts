/*
 * These tests drive the import port with a fake local program and, for staging and uploading, a
 * fake bridge. They cover how two raw lists become one, what happens when either list fails, which
 * sentence a failure turns into, and which fields reach the host.
 */
import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { expect, it } from 'vitest';
import { createLocalImport } from './localImport.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

const CODEX_ID = 'cx:2026/01/02/rollout-1.jsonl';
const MIB = 1024 * 1024;

/**
 * A raw entry in the program's own form, valid as it stands; each test spoils or adds single
 * fields.
 */
const fakeEntry = (fields: object = {}) => ({
  id: 'a',
  project_dir: '/code',
  original_session_id: 'o1',
  modified_at: 5,
  byte_size: 10,
  ...fields,
});

/** A program that lists these sessions of either tool, or fails with the text. */
function startImport(claude: object | string, codex: object | string = { sessions: [] }) {
  // `scan` sends parameters only when it asks for Codex, so their presence tells the two requests
  // apart. A string stands for a failure with that message.
  const request = async (_method: string, params?: unknown) => {
    const answer = params ? codex : claude;
    if (typeof answer === 'string') throw new Error(answer);
    return answer;
  };
  return createLocalImport({ request }, undefined, () => 'en');
}

// The first list mixes good entries with ones that must vanish: a time that is a string, an
// unknown source, an empty project folder, null. In the second, 'abc' and the entry without a
// source must go. CODEX_ID is in both lists and must come out once, as the Codex one.
it('lists the sessions of both tools, the newest first, without what can’t be imported', async () => {
  const { scan } = startImport(
    {
      sessions: [
        fakeEntry({ title: '', cwd: '/code/a', message_count: -1, too_large: 1 }),
        fakeEntry({ id: 'b', source: 'claude_code', modified_at: 7, too_large: true, model: 'm' }),
        fakeEntry({ id: CODEX_ID }),
        fakeEntry({ id: 'no time', modified_at: '5' }),
        fakeEntry({ id: 'other tool', source: 'other' }),
        fakeEntry({ id: 'no project', project_dir: '' }),
        null,
      ],
      max_bytes: 0,
      internal_count: 2,
    },
    {
      sessions: [
        fakeEntry({ id: CODEX_ID, source: 'codex', modified_at: 6 }),
        fakeEntry({ id: 'abc', source: 'codex' }),
        fakeEntry({ id: 'c' }),
      ],
      max_bytes: 80 * MIB,
    },
  );
  // What a plain entry turns into. The time goes from seconds to milliseconds, 5 to 5000, and a
  // missing count of messages becomes 0.
  const session = (id: string, fields: Partial<LocalSession>): LocalSession => ({
    id,
    source: 'claude_code',
    projectDir: '/code',
    originalSessionId: 'o1',
    modifiedAt: 5000,
    messageCount: 0,
    byteSize: 10,
    tooLarge: false,
    ...fields,
  });

  // For 'a', the empty title is left out, the count of -1 becomes 0, and `too_large: 1` is not
  // taken for true. The limit of 0 gives way to the 80 MiB of the other list.
  expect(await scan()).toEqual({
    sessions: [
      session('b', { modifiedAt: 7000, tooLarge: true, model: 'm' }),
      session(CODEX_ID, { source: 'codex', modifiedAt: 6000 }),
      session('a', { cwd: '/code/a' }),
    ],
    maxBytes: 80 * MIB,
    internalCount: 2,
  });
});

// Neither a failed request nor a useless answer for Codex may spoil the other list. With no limit
// given by the program, 50 MiB applies.
it.each(['UNKNOWN_METHOD: codex', { sessions: 'none' }])(
  'does without the list of Codex: %j',
  async (codex) => {
    const { scan } = startImport({ sessions: [fakeEntry()] }, codex);
    expect(await scan()).toEqual({
      sessions: [expect.objectContaining({ id: 'a' })],
      maxBytes: 50 * MIB,
    });
  },
);

// The main list is the one that fails here, so the whole scan does.
it.each([
  ['HELPER_TIMEOUT: late', 'The local helper isn’t ready. Try again later'],
  ['HELPER_NOT_READY: 30', 'The local helper isn’t responding. Restart the app and try again'],
  ['NOT_FOUND: gone', 'Couldn’t read sessions on this computer (NOT_FOUND). Try again'],
  ['it broke', 'Couldn’t read sessions on this computer. Try again'],
])('says of "%s" while listing: %s', async (failure, text) => {
  await expect(startImport(failure).scan()).rejects.toThrow(text);
});

// The first two rows share a sentence but differ in `hostDown`, so the flag can't be derived from
// the text. No language is passed, hence the Chinese default.
it.each([
  ['HELPER_UNAVAILABLE: down', '本机助手没有就绪，请稍后重试', true],
  ['HELPER_EXITED: gone', '本机助手没有就绪，请稍后重试', false],
  ['INVALID_ARGUMENT: id', '本机找不到这个会话了，请刷新列表', false],
  ['BUSY: 8', '待上传的会话太多，请稍后再试', false],
  ['HELPER_ERROR: incomplete', '读取并打码本机会话时出错（HELPER_ERROR），请重试', false],
])('says of "%s" while staging: %s', async (failure, message, hostDown) => {
  const bridge = createFakeBridge({ 'import:packLocal': () => Promise.reject(new Error(failure)) });
  const { pack } = createLocalImport({ request: async () => null }, bridge);
  await expect(pack!(CODEX_ID)).rejects.toMatchObject({ message, hostDown });
});

// `projectId` is given but empty, and its key must not reach the host at all.
it('uploads without the fields that are empty', async () => {
  const bridge = createFakeBridge();
  const { upload } = createLocalImport({ request: async () => null }, bridge);
  await upload!('t1', { originalSessionId: 'o1', projectId: '' });
  expect(bridge.calls).toEqual([['import:uploadLocal', { token: 't1', originalSessionId: 'o1' }]]);
});
