import { toApiError } from '@qd/core/api/errors.ts';
import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import type { LocalImportIO } from '#computer/session-import/local/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { scanImportCandidates } from './importCandidates.ts';
import { defaultImportSelection, selectedSessionIds } from './importSelection.ts';
import { importSessionsBatch } from './importSessionsBatch.ts';
import { createPendingStore, readPendingImports, resumeSessionIds } from './pendingImports.ts';

const DAY_MS = 86_400_000;
const NOW = 100 * DAY_MS;

/** Its tool knows it by another id than the scan. */
function session(id: string, cwd: string, ageDays: number, fields: Partial<LocalSession> = {}) {
  return {
    ...{ id, originalSessionId: `own-${id}`, title: id, cwd, modifiedAt: NOW - ageDays * DAY_MS },
    ...{ source: 'claude_code', projectDir: cwd, messageCount: 1, byteSize: 1, tooLarge: false },
    ...fields,
  } as LocalSession;
}

const found = [
  session('new', '/home/lin/tea', 30),
  session('huge', '/home/lin/tea', 31, { tooLarge: true }),
  session('known', '/home/lin/tea', 31),
  session('stale', '/home/lin/stock', 31),
  session('trial', '/tmp/try', 31),
  session('old', '/home/lin/tea', 90),
];

const call = vi.fn(async (operation: string): Promise<unknown> => {
  if (operation === 'session.LookupSessionImports') {
    return { items: [{ original_session_id: 'own-known', session_id: 'c0' }] };
  }
  return { status: 'succeeded', session_id: 'c1' };
});
const api = { call } as unknown as AppServices['api'];
const scan = () =>
  scanImportCandidates({ scan: async () => ({ sessions: found, maxBytes: 1 }) }, api.call);

beforeEach(() => void initI18n({ initial: 'en' }));

it('offers what isn’t in the service yet, and all of the projects of the last 30 days', async () => {
  const { projects } = await scan();
  expect(projects.map(({ path, sessions }) => [path, sessions.map(({ id }) => id)])).toEqual([
    ['~/tea', ['new', 'old']],
    ['~/stock', ['stale']],
  ]);
  expect(selectedSessionIds(projects, defaultImportSelection(projects, NOW))).toEqual([
    ...['new', 'old'],
  ]);
});

/** Imports three sessions, of which the second can't be prepared. */
async function importThree(failure: Error, signal = new AbortController().signal) {
  const { projects, byId } = await scan();
  const storage = createFakeStorage();
  const prepare = vi.fn(async (id: string) => {
    if (id === 'old') throw failure;
    return { token: id, originalSessionId: id };
  });
  const upload = async (importId: string) => ({ ok: true, status: 200, importId });
  const bus = { call: vi.fn(async () => undefined) };
  const result = await importSessionsBatch(
    { api, bus, platform: {} } as unknown as AppServices,
    ['new', 'old', 'stale'],
    {
      io: { prepare, upload, discard: async () => {} } as unknown as LocalImportIO,
      ...{ byId, signal, onProgress: () => {}, pending: createPendingStore(storage, 'u1') },
    },
  );
  const left = resumeSessionIds(await readPendingImports(storage, 'u1'), projects, byId);
  return { ...result, left, tried: prepare.mock.calls.length };
}

it.each([
  {
    why: 'one that fails holds up no other',
    failure: new Error('Damaged'),
    end: { ok: ['new', 'stale'], failed: 1, text: 'Damaged', left: [], tried: 3 },
  },
  {
    why: 'the day’s limit ends it, and nothing waits for the next start',
    failure: toApiError(429, { code: 'LIMIT_EXCEEDED' }),
    end: { ok: ['new'], failed: 2, left: [], tried: 2 },
  },
  {
    why: 'without the local program the rest waits for the next start',
    failure: Object.assign(new Error('Not ready'), { hostDown: true }),
    end: { ok: ['new'], failed: 2, text: 'Not ready', left: ['old', 'stale'], tried: 2 },
  },
])('imports one session after the other: $why', async ({ failure, end }) => {
  expect(await importThree(failure)).toMatchObject(end);
});

it('asks for nothing more, and leaves nothing, once the user has skipped it', async () => {
  expect(await importThree(new Error(), AbortSignal.abort())).toMatchObject({ tried: 0, left: [] });
});

it('goes on only with what is stored as a list of sessions that are still there', async () => {
  const { projects, byId } = await scan();
  for (const stored of [undefined, 'own-new', [], [7, ''], ['own-gone']]) {
    expect(resumeSessionIds(stored, projects, byId)).toEqual([]);
  }
});
